// Lines and soft shadows around what has been painted, whatever its shape: letters, emoji, stickers.
#pragma once

#include "Engine/Geometry.h"

typedef struct _cairo_surface cairo_surface_t;

// Paints beneath what is there, as far as the width reaches; a soft one fades out, and falls down a little.
void PaintAround(cairo_surface_t* surface, const Color& color, float width, bool soft = false);
