// Packs replicated properties and call arguments into 32-bit words. A number, bool or enum takes one word, a 64-bit
// value two. Records, arrays and vectors are packed member by member. Strings and variable-length lists, allowed only
// as arguments, start with their length. A Ref to a Behaviour is its object id and part index.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Reflect.h"

class Runner;

int WordsOf(const TypeInfo& type);  // Throws for a variable-length type.

// Both return the position after the value, or null if it does not fit before `end` or is invalid for its type.
uint32_t* Pack(const TypeInfo& type, const void* value, uint32_t* to, const uint32_t* end);
const uint32_t* Unpack(const TypeInfo& type, void* value, const uint32_t* from, const uint32_t* end,
                       const Runner& runner);

// Whether every number in the packed value is small enough that ordinary arithmetic on it cannot overflow: 2^27 for a
// signed int, 2^60 for a 64-bit one, and 1e15 for a float, which also excludes NaN. Advances `from` past the value.
bool InRange(const TypeInfo& type, const uint32_t*& from);
