// Values as 32-bit words: replicated properties and the arguments of replicated calls. Each number, bool and
// enumeration takes a whole word, 64 bits take two; records, arrays and vectors are their members in order. Texts and
// lists of any length, which only arguments may have, begin with their length. A Ref to a Behaviour is its object and
// its place there.
#pragma once

#include <cstdint>
#include <span>

#include "Engine/Reflect.h"

class Runner;

int WordsOf(const TypeInfo& type);  // throws for a type whose length varies

// Both return the place behind the value, or null when it doesn't fit between the two, or is no value of that type.
uint32_t* Pack(const TypeInfo& type, const void* value, uint32_t* to, const uint32_t* end);
const uint32_t* Unpack(const TypeInfo& type, void* value, const uint32_t* from, const uint32_t* end,
                       const Runner& runner);
