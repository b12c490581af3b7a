/*
 * Computes for each pixel how far it is from the painted shape, turns that distance into a
 * coverage and blends the colour behind what is already there. The distance is found in two
 * passes, down the columns and then along the row, which together give the exact Euclidean
 * distance within reach. Distances come from a grid filled before any painting, so changing the
 * surface in place doesn't influence later pixels.
 */
#include "Engine/Draw/Around.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

// Stands for "no shape here". Its root is 100,000 pixels, so the coverage computed from it is
// clamped to 0 for ordinary widths.
constexpr float Far = 1e10f;

// Four neighbouring pixels are processed at once.
constexpr int Lanes = 4;
using Floats = float __attribute__((vector_size(Lanes * 4)));
using Ints = int32_t __attribute__((vector_size(Lanes * 4)));

template <class Vector>
Vector Load(const void* from, int lanes = Lanes) {
    // Lanes that aren't loaded stay zero. At the right edge this keeps reads inside the row, and
    // the missing pixels count as transparent.
    Vector value{};
    lanes == Lanes ? std::memcpy(&value, from, sizeof value)
                   : std::memcpy(&value, from, static_cast<size_t>(lanes) * 4);
    return value;
}
template <class Vector>
void Store(void* to, Vector value, int lanes = Lanes) {
    lanes == Lanes ? std::memcpy(to, &value, sizeof value) : std::memcpy(to, &value, static_cast<size_t>(lanes) * 4);
}
Floats All(float value) { return Floats{} + value; }
Floats Min(Floats a, Floats b) { return a < b ? a : b; }
Floats Max(Floats a, Floats b) { return a > b ? a : b; }
// The shift may copy the sign bit into the upper bits, which the mask removes. Index 3 is alpha.
Floats Channel(Ints pixels, int index) { return __builtin_convertvector(pixels >> (index * 8) & 255, Floats); }

// One axis of a squared distance transform, which is exact up to `reach` steps. An outline is narrow, so trying every
// step is several times faster than an algorithm for unlimited distances.
Floats Nearest(const float* at, ptrdiff_t step, int reach) {
    Floats nearest = Load<Floats>(at);
    for (int away = 1; away <= reach; ++away) {
        // Reads up to `reach` steps to both sides, so the caller's buffer needs margins that wide.
        // A shape 3 rows and 4 columns away gives 9 in the first pass and 9 + 16 = 25 in the
        // second, which is a distance of 5.
        Floats side = Min(Load<Floats>(at - away * step), Load<Floats>(at + away * step));
        nearest = Min(nearest, side + static_cast<float>(away * away));
    }
    return nearest;
}

// Blends a colour behind premultiplied BGRA pixels.
Ints PutBehind(Ints pixels, const Color& color, Floats cover) {
    // Only the part that the pixel leaves uncovered can show the colour: with alpha 128 and full
    // cover, 127 is added and alpha becomes 255.
    Floats behind = (1 - Channel(pixels, 3) / 255) * cover * 255;
    const float add[] = {color.b, color.g, color.r, 1};
    Ints blended{};
    // Adding 0.5 rounds, as the conversion truncates. The limit of 255 keeps a channel from
    // spilling into the next one.
    for (int c = 0; c < 4; ++c)
        blended |= __builtin_convertvector(Min(All(255), Channel(pixels, c) + add[c] * behind + 0.5f), Ints) << (c * 8);
    return blended;
}

}  // namespace

void PaintAround(cairo_surface_t* surface, const Color& color, float width, bool soft) {
    cairo_surface_flush(surface);
    int columns = cairo_image_surface_get_width(surface), rows = cairo_image_surface_get_height(surface);
    ptrdiff_t stride = cairo_image_surface_get_stride(surface);
    unsigned char* data = cairo_image_surface_get_data(surface);
    int reach = static_cast<int>(std::ceil(std::clamp(width, 0.0f, static_cast<float>(std::max(columns, rows)))));
    ptrdiff_t padded = (columns + Lanes - 1) / Lanes * Lanes;

    // Squared distance to the painted shape; a half-covered pixel counts as half a pixel away. Both buffers have empty
    // margins of `reach`.
    std::vector<float> gridBuffer(static_cast<size_t>(padded * (rows + 2 * reach)), Far);
    std::vector<float> lineBuffer(static_cast<size_t>(padded + 2 * reach), Far);
    float *grid = gridBuffer.data() + reach * padded, *line = lineBuffer.data() + reach;
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; x += Lanes) {
            Floats cover = Channel(Load<Ints>(data + y * stride + x * 4, std::min(Lanes, columns - x)), 3) / 255;
            Store(grid + y * padded + x, cover == 0 ? All(Far) : (1 - cover) * (1 - cover));
        }
    }

    // A shadow of width 8 falls 4 rows: row y uses the distances of row y - 4, and the top 4 rows
    // get none.
    int fall = soft ? static_cast<int>(width / 2) : 0;
    for (int y = fall; y < rows; ++y) {
        for (int x = 0; x < columns; x += Lanes)
            Store(line + x, Nearest(grid + (y - fall) * padded + x, padded, reach));
        // Needs the whole line from the loop above, since it looks to both sides of x.
        for (int x = 0; x < columns; x += Lanes) {
            unsigned char* at = data + y * stride + x * 4;
            int lanes = std::min(Lanes, columns - x);
            Ints pixels = Load<Ints>(at, lanes);
            if ((__builtin_reduce_and(pixels) >> 24 & 255) == 255) continue;  // nothing shows behind them
            Floats away = __builtin_elementwise_sqrt(Nearest(line + x, 1, reach));
            // With width 2, a hard outline is full up to distance 2 and gone at 3, which smooths
            // its edge. A soft one fades linearly from the shape to `width`.
            Floats cover = Min(Max(soft ? 1 - away / width : width + 1 - away, All(0)), All(1)) * color.a;
            if (__builtin_reduce_or(cover != 0)) Store(at, PutBehind(pixels, color, cover), lanes);
        }
    }
    // Cairo must be told that the pixels were changed directly, just as it had to be flushed
    // before they were read.
    cairo_surface_mark_dirty(surface);
}
