#include "Engine/Ui/Image.h"

REGISTER_COMPONENT(Image);

void Image::Apply(const Authored& authored) {
    if (!authored.picture.empty()) picture = LoadPicture(authored.picture);
    color = authored.color;
    fill = authored.fill;
    amount = authored.amount;
    keepAspect = authored.keepAspect;
    catchesHits = authored.catchesHits;
}

void Image::Draw(Painter& painter) {
    Rect area = node.LocalRect();
    if (!picture) painter.Fill(area, color);
    else painter.Draw(*picture, area, color);
}
