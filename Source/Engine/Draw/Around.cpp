#include "Engine/Draw/Around.h"

#include <cairo.h>

#include <cmath>
#include <cstring>

namespace {

constexpr float Far = 1e10f;

// A one-dimensional squared distance transform, computed from the lower envelope of parabolas.
class Parabolas {
  public:
    explicit Parabolas(size_t length) : values(length), places(length), ends(length + 1) {}

    void Lower(float* line, size_t length, size_t step) {
        for (size_t i = 0; i < length; ++i) values[i] = line[i * step];
        size_t count = 0;  // parabolas in the envelope
        places[0] = 0;
        ends[0] = -Far;
        ends[1] = Far;
        for (size_t q = 1; q < length; ++q) {
            float meets;
            do meets = Meet(places[count], q);
            while (meets <= ends[count] && count-- > 0);
            ++count;
            places[count] = q;
            ends[count] = meets;
            ends[count + 1] = Far;
        }
        count = 0;
        for (size_t q = 0; q < length; ++q) {
            while (ends[count + 1] < static_cast<float>(q)) ++count;
            float away = static_cast<float>(q) - static_cast<float>(places[count]);
            line[q * step] = values[places[count]] + away * away;
        }
    }

  private:
    float Meet(size_t a, size_t b) const {
        float x = static_cast<float>(a), y = static_cast<float>(b);
        return (values[b] - values[a] + y * y - x * x) / (2 * (y - x));
    }
    std::vector<float> values;
    std::vector<size_t> places;
    std::vector<float> ends;
};

}  // namespace

void PaintAround(cairo_surface_t* surface, const Color& color, float width, bool soft) {
    cairo_surface_flush(surface);
    size_t columns = static_cast<size_t>(cairo_image_surface_get_width(surface)),
           rows = static_cast<size_t>(cairo_image_surface_get_height(surface));
    size_t stride = static_cast<size_t>(cairo_image_surface_get_stride(surface));
    unsigned char* data = cairo_image_surface_get_data(surface);

    // Squared distance to the painted shape; a half-covered pixel counts as half a pixel away.
    std::vector<float> distance(columns * rows);
    for (size_t y = 0; y < rows; ++y) {
        for (size_t x = 0; x < columns; ++x) {
            float cover = static_cast<float>(data[y * stride + x * 4 + 3]) / 255;
            distance[y * columns + x] = cover == 0 ? Far : (1 - cover) * (1 - cover);
        }
    }
    Parabolas parabolas(std::max(columns, rows));
    for (size_t x = 0; x < columns; ++x) parabolas.Lower(&distance[x], rows, columns);
    for (size_t y = 0; y < rows; ++y) parabolas.Lower(&distance[y * columns], columns, 1);

    size_t fall = soft ? static_cast<size_t>(width / 2) : 0;
    for (size_t y = rows; y-- > fall;) {
        for (size_t x = 0; x < columns; ++x) {
            float away = std::sqrt(distance[(y - fall) * columns + x]);
            float cover = soft ? 1 - away / width : width + 1 - away;
            cover = std::min(std::max(cover, 0.0f), 1.0f) * color.a;
            if (cover == 0) continue;
            unsigned char* pixel = data + y * stride + x * 4;  // premultiplied BGRA
            float behind = (1 - static_cast<float>(pixel[3]) / 255) * cover * 255;
            const float add[] = {color.b, color.g, color.r, 1};
            for (int c = 0; c < 4; ++c)
                pixel[c] =
                    static_cast<unsigned char>(std::min(255.0f, static_cast<float>(pixel[c]) + add[c] * behind + 0.5f));
        }
    }
    cairo_surface_mark_dirty(surface);
}
