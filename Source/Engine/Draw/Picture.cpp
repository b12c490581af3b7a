/*
 * Decodes PNG and JPEG files into pixels and keeps them as textures, which are uploaded to SDL
 * when they are first drawn. A pixel is a 32-bit number with red in the lowest byte and alpha in
 * the highest, not premultiplied. A deferred texture has only a paint function, which runs once:
 * ahead of time from a backlog, or when something asks for the pixels. Grey, white and half-size
 * variants are made on demand from the pixels and kept by their texture. An uploaded copy is valid
 * for one generation of the screen and is made again after a change.
 */
#include "Engine/Draw/Picture.h"

#include <SDL.h>
#include <cairo.h>
#include <turbojpeg.h>

#include <chrono>
#include <cstring>
#include <deque>
#include <stdexcept>

#include "Engine/Assets/Assets.h"
#include "Engine/Draw/PaintBudget.h"
#include "Engine/Draw/Screen.h"
#include "Engine/Log.h"

namespace {
constexpr int LargestSide = 8192;

// Hands the file to Cairo piece by piece from the front of the view. A file that ends too early is
// an error, not a short read.
struct PngReader {
    std::string_view rest;
    static cairo_status_t Read(void* self, unsigned char* to, unsigned int length) {
        auto& reader = *static_cast<PngReader*>(self);
        if (reader.rest.size() < length) return CAIRO_STATUS_READ_ERROR;
        std::memcpy(to, reader.rest.data(), length);
        reader.rest.remove_prefix(length);
        return CAIRO_STATUS_SUCCESS;
    }
};
void CheckSize(int64_t width, int64_t height, int largest = LargestSide) {  // call it before allocating
    if (width <= 0 || height <= 0 || width > largest || height > largest) {
        throw std::runtime_error(fmt::format("a picture can't be {} x {}", width, height));
    }
}

struct Backlog {
    std::deque<std::weak_ptr<Texture>> textures;  // deferred ones, the oldest first
    double time = 0;  // Milliseconds left for painting. A texture that took longer is made up for by later calls.
};

}  // namespace

// ---- textures -------------------------------------------------------------------------------------------------------

Texture::Texture(int width, int height, std::vector<uint32_t> rgba)
    : width(width), height(height), pixels(std::move(rgba)) {
    // Comes before the comparison, so that the casts below never see a negative size.
    CheckSize(width, height);
    if (pixels.size() != static_cast<size_t>(width) * static_cast<size_t>(height))
        throw std::logic_error("too few or too many pixels for the texture's size");
}

Texture::Texture(int width, int height) : width(width), height(height) { CheckSize(width, height); }

std::shared_ptr<Texture> Texture::Deferred(int width, int height, std::function<std::vector<uint32_t>()> paint) {
    std::shared_ptr<Texture> texture(new Texture(width, height));
    texture->paint = std::move(paint);
    // The backlog holds weak pointers, so a texture that nobody uses any more is dropped
    // unpainted. One that was drawn before its turn stays listed, but costs next to nothing then.
    auto& backlog = Service<Backlog>().textures;
    std::erase_if(backlog, [](const auto& waiting) { return waiting.expired(); });  // a headless run never paints ahead
    backlog.push_back(texture);
    return texture;
}

bool Texture::PaintAhead(double milliseconds) {
    using namespace std::chrono;
    auto& [textures, time] = Service<Backlog>();
    // Unused time isn't saved up, but a debt is. With 4 ms per call, a texture that took 10 leaves
    // -6, the next call gets to -2 and paints nothing, and the one after it has 2 ms again.
    time = std::min(time + milliseconds, milliseconds);
    while (!textures.empty() && time > 0) {
        auto begun = steady_clock::now();
        auto texture = textures.front().lock();
        // Removed before it is painted, because a paint function may itself add textures to the
        // backlog.
        textures.pop_front();
        if (texture) texture->Pixels();
        time -= duration<double, std::milli>(steady_clock::now() - begun).count();
    }
    return !textures.empty();
}

const std::vector<uint32_t>& Texture::Pixels() const {
    if (!paint) return pixels;
    // Painting counts against the frame's budget but doesn't ask it for permission, that is up to
    // Uploaded.
    Service<PaintBudget>().Spend(static_cast<float>(width) * static_cast<float>(height));
    // The function is taken out before it runs, so a failure isn't repeated at every draw.
    Log::Guard("painting a texture", [&] { pixels = std::exchange(paint, nullptr)(); });
    pixels.resize(static_cast<size_t>(width) * static_cast<size_t>(height));  // transparent after a failure
    return pixels;
}

bool Texture::IsOpaque() const {
    // The answer is kept until Replace. Asking for it paints a deferred texture.
    if (!opaque) opaque = std::ranges::all_of(Pixels(), [](uint32_t pixel) { return pixel >> 24 == 255; });
    return *opaque;
}

Texture::~Texture() {
    // A handle from another generation is left alone. HasLoop is tested first, so that no service
    // is requested without a main loop.
    if (uploaded && HasLoop() && Service<Screen>().Generation() == uploadedFor) SDL_DestroyTexture(uploaded);
}

SDL_Texture* Texture::Uploaded(SDL_Renderer* renderer) const {
    uint64_t generation = Service<Screen>().Generation();
    if (uploaded && uploadedFor == generation) return uploaded;
    constexpr float Cost = 0.4f;  // compared with painting
    auto& budget = Service<PaintBudget>();
    auto area = static_cast<float>(width * height);
    // Only a first upload may be put off. After a change of generation, textures that were already
    // on screen are uploaded at once. For 100 x 100 pixels the budget must afford 4000, or 10000
    // if they still have to be painted.
    if (!uploaded && !budget.Affords(paint ? area : area * Cost)) return nullptr;
    budget.Spend(area * Cost);
    // This format has red in the lowest byte of the number, like our pixels.
    uploaded = SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STATIC, width, height);
    uploadedFor = generation;
    if (!uploaded) throw std::runtime_error(SDL_GetError());
    SDL_SetTextureBlendMode(uploaded, SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(uploaded, SDL_ScaleModeLinear);
    SDL_UpdateTexture(uploaded, nullptr, Pixels().data(), width * 4);
    return uploaded;
}

void Texture::Replace(std::vector<uint32_t> rgba) {
    // Pixels() also runs a pending paint function. Otherwise it would run later and overwrite the
    // new pixels.
    if (rgba.size() != Pixels().size()) throw std::logic_error("a texture can't be resized");
    pixels = std::move(rgba);
    // The variants were made from the old pixels. References that As returned earlier are invalid
    // from here on.
    looks = {};
    opaque.reset();
    // A handle of an older generation needs no update, as Uploaded will make a new one from these
    // pixels.
    if (uploaded && uploadedFor == Service<Screen>().Generation())
        SDL_UpdateTexture(uploaded, nullptr, pixels.data(), width * 4);
}

static std::vector<uint32_t> Halved(const std::vector<uint32_t>& from, int width, int height) {
    std::vector<uint32_t> to;
    to.reserve(from.size() / 4 + 1);
    for (int y = 0; y < std::max(1, height / 2); ++y) {
        for (int x = 0; x < std::max(1, width / 2); ++x) {
            uint32_t sum[4] = {};  // red, green and blue weighted by alpha
            for (int i = 0; i < 4; ++i) {
                // The limits matter for a side of a single pixel, which is then read twice. With
                // an odd side, such as 5, the last row or column is left out.
                int fromX = std::min(x * 2 + (i & 1), width - 1), fromY = std::min(y * 2 + (i >> 1), height - 1);
                uint32_t p = from[static_cast<size_t>(fromY) * static_cast<size_t>(width) + static_cast<size_t>(fromX)],
                         a = p >> 24;
                // The weights keep the colour of transparent pixels from bleeding in: one opaque
                // white pixel and three transparent black ones give white with an alpha of 63, not
                // a dark grey.
                for (int c = 0; c < 3; ++c) sum[c] += (p >> (c * 8) & 255) * a;
                sum[3] += a;
            }
            // Four transparent pixels have no weight, and the 1 avoids a division by zero.
            uint32_t weight = std::max(1u, sum[3]);
            to.push_back(sum[0] / weight | sum[1] / weight << 8 | sum[2] / weight << 16 | (sum[3] / 4) << 24);
        }
    }
    return to;
}

// This texture owns the variants, so the result must not outlive it. Asking a half-size variant
// for its own half gives the next smaller mipmap.
const Texture& Texture::As(Look look) const {
    std::unique_ptr<Texture>& made = looks[look];
    if (made) return *made;
    if (look == Half)
        return *(made = std::make_unique<Texture>(std::max(1, width / 2), std::max(1, height / 2),
                                                  Halved(Pixels(), width, height)));
    std::vector<uint32_t> changed = Pixels();
    for (uint32_t& p : changed) {
        // The three weights add up to 256, so the shift brings the sum back to 0 to 255. Pure red
        // becomes 76.
        uint32_t gray = look == White ? 255 : ((p & 255) * 77 + (p >> 8 & 255) * 150 + (p >> 16 & 255) * 29) >> 8;
        // The multiplication copies the grey into all three colour bytes, and alpha stays as it
        // was.
        p = (p & 0xFF000000) | gray * 0x010101;
    }
    return *(made = std::make_unique<Texture>(width, height, std::move(changed)));
}

// ---- pictures -------------------------------------------------------------------------------------------------------

std::shared_ptr<Picture> Picture::Make(int width, int height, std::vector<uint32_t> rgba) {
    auto picture = std::make_shared<Picture>();
    picture->texture = std::make_shared<Texture>(width, height, std::move(rgba));
    picture->area = {{0, 0}, {width, height}};
    return picture;
}

static std::shared_ptr<Picture> DecodeJpeg(std::string_view jpeg, int largestSide) {
    std::unique_ptr<void, decltype(&tjDestroy)> reader(tjInitDecompress(), &tjDestroy);
    auto* bytes = reinterpret_cast<const unsigned char*>(jpeg.data());
    int width = 0, height = 0, sampling = 0, colors = 0;
    // The header is read on its own first, so that the size is checked before memory is reserved
    // for it.
    if (tjDecompressHeader3(reader.get(), bytes, jpeg.size(), &width, &height, &sampling, &colors) != 0)
        throw std::runtime_error(tjGetErrorStr2(reader.get()));
    CheckSize(width, height, largestSide);
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    // A warning also returns an error code. Only fatal errors are thrown, so a slightly damaged
    // file still gives a picture.
    if (tjDecompress2(reader.get(), bytes, jpeg.size(), reinterpret_cast<unsigned char*>(pixels.data()), width, 0,
                      height, TJPF_RGBA, 0) != 0 &&
        tjGetErrorCode(reader.get()) == TJERR_FATAL) {
        throw std::runtime_error(tjGetErrorStr2(reader.get()));
    }
    return Picture::Make(width, height, std::move(pixels));
}

std::shared_ptr<Picture> Picture::Decode(std::string_view bytes, std::string_view) {
    return DecodeWithin(bytes, LargestSide);
}

std::shared_ptr<Picture> Picture::DecodeWithin(std::string_view bytes, int largestSide) {
    if (bytes.starts_with("\xFF\xD8")) return DecodeJpeg(bytes, largestSide);
    // The width and height of a PNG are in bytes 16 to 23, so at least 24 bytes are needed to read
    // them below.
    if (!bytes.starts_with("\x89PNG") || bytes.size() < 24) throw std::runtime_error("neither PNG nor JPEG");
    // Reads four bytes with the highest first: 0, 0, 1, 0 gives 256. In 64 bits, a huge value
    // stays positive and fails the size check.
    auto number = [&](size_t at) {
        int64_t value = 0;
        for (size_t i = at; i < at + 4; ++i) value = value << 8 | static_cast<uint8_t>(bytes[i]);
        return value;
    };
    CheckSize(number(16), number(20), largestSide);
    PngReader reader{bytes};
    std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_image_surface_create_from_png_stream(&PngReader::Read, &reader), &cairo_surface_destroy);
    // On failure Cairo returns a surface in an error state rather than null, so the status has to
    // be asked.
    if (auto status = cairo_surface_status(surface.get())) throw std::runtime_error(cairo_status_to_string(status));
    return Make(cairo_image_surface_get_width(surface.get()), cairo_image_surface_get_height(surface.get()),
                StraightAlpha(surface.get()));
}

// Cairo's colours are premultiplied by alpha; ours are not.
std::vector<uint32_t> StraightAlpha(cairo_surface_t* surface) {
    // Finishes pending drawing, so that the memory read below is up to date.
    cairo_surface_flush(surface);
    int width = cairo_image_surface_get_width(surface), height = cairo_image_surface_get_height(surface);
    // Rows may be padded, so they are found by the stride and not by the width.
    int stride = cairo_image_surface_get_stride(surface);
    const unsigned char* data = cairo_image_surface_get_data(surface);
    // The highest byte of this format is undefined and must not be taken for alpha.
    bool opaque = cairo_image_surface_get_format(surface) == CAIRO_FORMAT_RGB24;
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int y = 0; y < height; ++y) {
        const unsigned char* row = data + static_cast<ptrdiff_t>(y) * stride;
        for (int x = 0; x < width; ++x) {
            uint32_t p;
            std::memcpy(&p, row + x * 4, 4);
            uint32_t a = opaque ? 255 : p >> 24, r = (p >> 16) & 255, g = (p >> 8) & 255, b = p & 255;
            // A stored 64 at alpha 128 becomes 127. The limit of 255 catches colours that are
            // larger than their alpha.
            if (a && a < 255)
                r = std::min(255u, r * 255 / a), g = std::min(255u, g * 255 / a), b = std::min(255u, b * 255 / a);
            // Cairo has blue in the lowest byte, so red and blue trade places.
            pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)] =
                a << 24 | b << 16 | g << 8 | r;
        }
    }
    return pixels;
}

// The reverse of StraightAlpha; rgba must hold width * height pixels. Opaque pixels survive the
// round trip exactly, but others can lose a little by rounding down: 127 at alpha 128 is stored as
// 63.
std::string EncodePng(int width, int height, const std::vector<uint32_t>& rgba) {
    std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height), &cairo_surface_destroy);
    int stride = cairo_image_surface_get_stride(surface.get());
    unsigned char* data = cairo_image_surface_get_data(surface.get());
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            uint32_t p = rgba[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
            uint32_t a = p >> 24, b = ((p >> 16) & 255) * a / 255, g = ((p >> 8) & 255) * a / 255,
                     r = (p & 255) * a / 255;
            uint32_t out = a << 24 | r << 16 | g << 8 | b;
            std::memcpy(data + static_cast<ptrdiff_t>(y) * stride + x * 4, &out, 4);
        }
    }
    // Tells Cairo that the memory was changed behind its back, before it reads the surface.
    cairo_surface_mark_dirty(surface.get());
    std::string png;
    cairo_surface_write_to_png_stream(
        surface.get(),
        [](void* to, const unsigned char* bytes, unsigned int length) {
            static_cast<std::string*>(to)->append(reinterpret_cast<const char*>(bytes), length);
            return CAIRO_STATUS_SUCCESS;
        },
        &png);
    return png;
}

const std::shared_ptr<Picture>& MissingPicture() {
    struct Missing {
        std::shared_ptr<Picture> tile = Picture::Make(2, 2, {0xFFFF80FF, 0xFF804080, 0xFF804080, 0xFFFF80FF});
    };
    // One tile serves all callers, so a change to its texture would show wherever a picture is
    // missing.
    return Service<Missing>().tile;
}

std::shared_ptr<Picture> LoadPicture(std::string_view address) {
    // Callers needn't test for null, as a picture that can't be loaded is replaced by the tile.
    if (auto picture = Service<Assets>().Load<Picture>(address)) return picture;
    return MissingPicture();
}
