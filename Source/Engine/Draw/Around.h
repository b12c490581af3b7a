// Outlines and drop shadows around an arbitrary painted shape: letters, emoji, stickers.
#pragma once

#include "Engine/Geometry.h"

typedef struct _cairo_surface cairo_surface_t;

// Paints an outline of that width behind the surface's content. A soft one fades out and is offset downwards.
void PaintAround(cairo_surface_t* surface, const Color& color, float width, bool soft = false);
