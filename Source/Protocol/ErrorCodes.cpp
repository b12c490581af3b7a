/*
 * Builds the value table of EErrorCode on first use, by probing ten consecutive numbers from each
 * listed start and joining the results.
 */
#include "Protocol/ErrorCodes.h"

namespace {

template <int First>
void Add(EnumInfo& info) {  // Adds the ten codes from First on.
    std::ranges::copy(reflect::ParseEnumerators(
                          reflect::EnumeratorList<EErrorCode, First>(std::make_integer_sequence<int, 10>()), First)
                          .values,
                      std::back_inserter(info.values));
}

template <int... First>
EnumInfo Groups() {
    EnumInfo info;
    (Add<First>(info), ...);
    return info;
}

}  // namespace

template <>
const EnumInfo& EnumOf<EErrorCode>() {
    // A code outside these windows is missing from the table: 99995 reaches up to 100004, so
    // 100005 would need a start of its own.
    static const EnumInfo info = Groups<0, 1000, 1200, 2000, 3000, 4000, 4100, 5000, 5500, 6000, 6500, 7000, 8000, 9000,
                                        10000, 11000, 90000, 91000, 92000, 99995, 100040, 100241, 100261>();
    return info;
}
