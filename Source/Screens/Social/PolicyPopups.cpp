/*
 * Lets the player read the user agreement or the privacy policy, and records that both were
 * accepted. The popup with the OK button opens PricyPopup for either text, and OK stores the role
 * entry that HasAgreedToPolicies() later compares. PricyPopup hands the reading to the platform's
 * web view and shows a hint beside it, unless LoadWX() fetches the text and puts it through
 * TransformPolicyText() into a label.
 */
#include "Screens/Social/PolicyPopups.h"

#include <regex>

#include "Framework/Constants.h"
#include "Framework/Ui/View.h"
#include "OutGame/GDRoleHelper.h"
#include "OutGame/OutGameClient.h"
#include "Platform/Platform.h"

bool HasAgreedToPolicies() {
    if (!OutGameClient::IsLoggedIn()) return true;
    // A role without the entry, or with another value in it, counts as not agreed.
    const std::string* answer = OutGameClient::Role().customData.Get(std::string(Constants::privacy_agreement_key));
    return answer && *answer == Constants::privacy_agree_ok;
}

// Turns paragraphs and list items into lines: "<p>Hi</p>" becomes "Hi<br>", and
// "<ol><li>a</li></ol>" becomes "<br>a<br><br>".
std::string TransformPolicyText(std::string html) {
    static constexpr std::pair<std::string_view, std::string_view> Replacements[] = {
        {"<strong>", "<b>"}, {"</strong>", "</b>"}, {"<ol>", "<br>"}, {"</ol>", "<br>"},
        {"<li>", ""},        {"</li>", "<br>"},     {"<p>", ""},      {"</p>", "<br>"},
        {"<span>", ""},      {"</span>", ""},       {"&nbsp;", ""},   {R"( target="_blank")", ""},
        {"<br />", ""},      {"</a>", ""}};
    for (auto [from, to] : Replacements) {
        // The search goes on behind the inserted text, so a replacement is not scanned again for
        // the same tag.
        for (size_t at = html.find(from); at != std::string::npos; at = html.find(from, at + to.size()))
            html.replace(at, from.size(), to);
    }
    return std::regex_replace(html, std::regex(R"(<a href="[^"]*")", std::regex::icase), "");
}

// The publisher's web view shows the text. LoadWX() shows it in the popup instead, for platforms without a web view.
class PricyPopup final : public Popup<PricyParam> {
  public:
    Task<> LoadWX(PolicyType type) {
        ShowUI(true);
        ChangeTitle(type);
        contentText.Say("policy_loading");
        try {
            auto texts = co_await Platform::GetProtocolText();
            // A missing answer takes the same path as a failed request: the label shows the
            // reason.
            if (!texts) throw std::runtime_error("没有收到内容");
            bool isAgreement = type == PolicyType::UserPolicy;
            contentText.SetText(TransformPolicyText(isAgreement ? texts->userPolicyText : texts->privacyPolicyText),
                                true);
        } catch (const std::runtime_error& error) {
            contentText.Say("policy_failed", error.what());
            // The caller still learns of the failure after the label has shown it.
            throw;
        }
    }

  private:
    WIDGET(Label, titleText);
    WIDGET(Label, contentText);
    WIDGET(Node, textDisplay);
    WIDGET(Node, webViewHint);

    void OnRefresh(const Param& param) override {
        ShowUI(false);
        ChangeTitle(param.policyType);
    }

    void OnOpen(const Param& param) override {
        // Exactly one of the two flags is set for either policy type.
        Platform::OpenWebview({.userProtocol = param.policyType == PolicyType::UserPolicy,
                               .userPrivacy = param.policyType == PolicyType::PrivacyPolicy});
    }

    void ShowUI(bool on) {
        textDisplay.Show(on);
        webViewHint.Show(!on);
    }

    void ChangeTitle(PolicyType type) {
        titleText.Say(type == PolicyType::UserPolicy ? "policy_agreement" : "policy_privacy");
    }
};
REGISTER_SCREEN(PricyPopup);

class PrivacyAggreePopup final : public Popup<PrivacyAggreeParam> {
    OPERATION(onOk);
    OPERATION(gotoPrivacy);
    OPERATION(gotoPolicy);

    void onOk() {
        GDRoleHelper::SetCustomData(Constants::privacy_agreement_key, Constants::privacy_agree_ok);
        Hide();
    }

    // Despite their names, the first opens the user agreement and the second the privacy policy.
    Task<> gotoPrivacy() { return Open(PricyParam{PolicyType::UserPolicy}); }
    Task<> gotoPolicy() { return Open(PricyParam{PolicyType::PrivacyPolicy}); }
};
REGISTER_SCREEN(PrivacyAggreePopup);
