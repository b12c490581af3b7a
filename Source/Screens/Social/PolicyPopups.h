// The user agreement and the privacy policy, and the popup that asks the player to accept them. The settings open both.
#pragma once

#include <string>

enum class PolicyType { PrivacyPolicy, UserPolicy };

struct PricyParam {
    PolicyType policyType = PolicyType::PrivacyPolicy;
};

struct PrivacyAggreeParam {};

bool HasAgreedToPolicies();                         // Also true before the login, when nobody can be asked.
std::string TransformPolicyText(std::string html);  // Turns the publisher's HTML into a label's markup.
