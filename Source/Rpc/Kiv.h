// Records as Kiv, and back: what client and game server send each other, and how the server stores its players.
//     std::string bytes = KivUtils::O2D(command);
//     auto reply = KivUtils::D2O<RespSync>(bytes);
//     KivUtils::D2O(bytes, root);                     merges what came into what is there
// O is a record, D its bytes, B a KivValue, J text in JSON. The names in a message are the members' names.
//
// A merge changes only what the message names, and keeps the objects that others hold: records patch member by member,
// also behind a shared pointer; maps entry by entry, where Null removes; lists are emptied and filled anew. What is
// Null, or of a kind that doesn't fit, is 0, false or empty afterwards, and no pointer. A broken message changes
// nothing. An empty pointer or optional is left out when written; everything else is written, also when it is 0 or
// empty.
#pragma once

#include "Rpc/KivValue.h"

struct KivFormat {
    bool lines = false;        // one for each member, indented
    bool shortBinary = false;  // "binary(5)" for five bytes; otherwise Base64
    bool hideSecrets = false;  // for logs: what tokens, signatures and codes say is left out
};

namespace KivUtils {

std::string Write(const TypeInfo& type, const void* record);
void Read(std::string_view bytes, const TypeInfo& type, void* newRecord);
void Merge(std::string_view bytes, const TypeInfo& type, void* record);

template <class T>
std::string O2D(const T& record) {
    return Write(TypeOf<T>(), &record);
}
template <class T>
void D2O(std::string_view bytes, T& record) {
    Merge(bytes, TypeOf<T>(), &record);
}
template <class T>
T D2O(std::string_view bytes) {
    T record{};
    Read(bytes, TypeOf<T>(), &record);
    return record;
}

// What to merge into the one to get the other. Before must be a copy that shares nothing with after. Of a small record,
// one that holds no others, all is told if anything differs: who has it may have renewed it by himself meanwhile.
KivValue Difference(const TypeInfo& type, const void* before, const void* after);
template <class T>
KivValue Difference(const T& before, const T& after) {
    return Difference(TypeOf<T>(), &before, &after);
}

std::string B2D(const KivValue& value);
KivValue D2B(std::string_view bytes);
template <class T>
KivValue O2B(const T& record) {
    return D2B(O2D(record));
}
template <class T>
void B2O(const KivValue& value, T& record) {
    D2O(B2D(value), record);
}

std::string B2J(const KivValue& value, KivFormat format = {});
std::string D2J(std::string_view bytes, KivFormat format = {});
KivValue J2B(std::string_view text);
template <class T>
std::string O2J(const T& record, KivFormat format = {}) {
    return D2J(O2D(record), format);
}
template <class T>
void J2O(std::string_view text, T& record) {
    B2O(J2B(text), record);
}

}  // namespace KivUtils
