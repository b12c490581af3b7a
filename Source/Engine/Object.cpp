/*
 * Ends objects in two stages: End runs OnEnd, marks the record dead and queues the object, and
 * FreeEnded later deletes those that no coroutine or Pin still holds.
 */
#include "Engine/Object.h"

#include <fmt/format.h>

#include <stdexcept>
#include <vector>

#include "Engine/Task.h"

namespace {
std::vector<Object*>& Ended() {
    static std::vector<Object*> list;
    return list;
}
}  // namespace

Object::Object() : life(new life::Record{.object = this}) {}

Object::~Object() {
    life->alive = false;
    life->object = nullptr;
    // If references remain, the last Ref to drop sees the null object and deletes the record
    // instead.
    if (life->refs == 0) delete life;
}

void life::ThrowGone(const char* where) { throw std::runtime_error(fmt::format("used a destroyed object: {}", where)); }

void life::End(Object* object) {
    Record& record = *object->life;
    if (!record.alive) return;
    // Runs while the record is still alive, so a Ref to the object keeps working inside OnEnd.
    object->OnEnd();
    record.alive = false;
    for (task::Routine *routine = record.routines, *next; routine; routine = next) {
        next = routine->nextSibling;
        routine->Cancel();
    }
    Ended().push_back(object);
}

void life::FreeEnded() {
    for (bool freed = true; freed;) {  // a destructor may end other objects or release pins
        freed = false;
        // The list is taken out whole, so an object ended by a destructor goes into a new list and
        // not into the one being walked.
        for (Object* object : std::exchange(Ended(), {})) {
            if (object->life->routines || object->life->pins) {
                Ended().push_back(object);
            } else {
                delete object;
                freed = true;
            }
        }
    }
}
