/*
 * Formats a body for the log, or gives the KivError's text if decoding fails.
 */
#include "Rpc/Messages.h"

#include "Rpc/KivBytes.h"

std::string LogText(std::string_view body) {
    try {
        return KivUtils::D2J(body, {.shortBinary = true, .hideSecrets = true});
    } catch (const KivError& error) {
        return error.what();
    }
}
