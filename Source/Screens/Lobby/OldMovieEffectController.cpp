// Makes the image on its node flicker like old film: "OldMovieEffectController": {"matRef": "Materials/OldMovie"}.
// Without the material the image is disabled.
#include <cmath>

#include "Engine/Assets/Assets.h"
#include "Engine/Random.h"
#include "Engine/Ui/Image.h"

class OldMovieEffectController final : public Component {
  public:
    struct Authored {
        std::string matRef;
    };
    void Apply(const Authored& authored) { matRef = authored.matRef; }

  private:
    void OnStart() override {
        auto* image = node.Get<Image>();
        if (!image) return;
        auto shared = matRef.empty() ? nullptr : Service<Assets>().Load<Material>(matRef);
        if (shared) image->material = material = std::make_shared<Material>(*shared);
        image->SetEnabled(material != nullptr);
    }
    void OnUpdate() override {
        if (!material) return;
        material->floats["_RandomValue"] = Service<Random>().Range(-5.0f, 5.0f);
        material->floats["_TimeScale"] = static_cast<float>(std::fmod(Loop().GameTime().value, 100));
    }

    std::string matRef;
    std::shared_ptr<Material> material;  // The image's own copy.
};
REGISTER_COMPONENT(OldMovieEffectController);
