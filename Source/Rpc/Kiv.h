// Converts records to and from Kiv, the binary format of client-server messages and of the server's player files.
//     std::string bytes = KivUtils::O2D(command);
//     auto reply = KivUtils::D2O<RespSync>(bytes);
//     KivUtils::D2O(bytes, root);                     merges the message into an existing record
// In the names, O is a record, D its bytes, B a KivValue and J JSON text. Keys in a message are the members' names.
//
// A merge changes only what the message names and keeps object identity. Records are patched member by member, also
// through a shared pointer; maps are patched entry by entry, and Null removes an entry; lists are replaced. Null or a
// value of an incompatible type resets the target to 0, false, empty or a null pointer. A malformed message changes
// nothing. Writing omits empty pointers and optionals, but not zeros or empty texts. A record with a text form of its
// own, which is a Text() and a Parse(), is sent as that text.
#pragma once

#include "Rpc/KivValue.h"

struct KivFormat {
    bool lines = false;        // Puts each member on its own indented line.
    bool shortBinary = false;  // Writes "binary(5)" for five bytes instead of Base64.
    bool hideSecrets = false;  // Omits the values of tokens, signatures and codes, for logs.
};

namespace KivUtils {

std::string Write(const TypeInfo& type, const void* record, bool omitEmpty = true);
void Read(std::string_view bytes, const TypeInfo& type, void* newRecord);
void Merge(std::string_view bytes, const TypeInfo& type, void* record, bool replace = false);

// Without `omitEmpty`, empty pointers and optionals are written as Null, which also clears them in a merge.
template <class T>
std::string O2D(const T& record, bool omitEmpty = true) {
    return Write(TypeOf<T>(), &record, omitEmpty);
}
// With `replace`, members that the message names are read anew instead of merged, and a map loses its old entries.
template <class T>
void D2O(std::string_view bytes, T& record, bool replace = false) {
    Merge(bytes, TypeOf<T>(), &record, replace);
}
template <class T>
T D2O(std::string_view bytes) {
    T record{};
    Read(bytes, TypeOf<T>(), &record);
    return record;
}

// Returns the patch that turns `before` into `after`; the two must share no objects. A changed leaf record (one without
// nested records) is included whole, because the client may have reset its own copy in the meantime.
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
void B2O(const KivValue& value, T& record, bool replace = false) {
    D2O(B2D(value), record, replace);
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
