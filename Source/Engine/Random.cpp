#include "Engine/Random.h"

Vec2 Random::InCircle() {
    Vec2 point;
    do point = {Range(-1.0f, 1.0f), Range(-1.0f, 1.0f)};
    while (glm::dot(point, point) > 1);
    return point;
}
