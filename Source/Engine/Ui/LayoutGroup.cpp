/*
 * Arranges the active children of a node in a line or a grid, and fits a node to its content.
 * Children() collects the places, Lay() fills them in and returns the size the content needs,
 * without padding. Arrange() then writes the places to the child nodes, while ContentSize() uses
 * only the returned size, so measuring moves nothing. Lay() counts from the upper left with y
 * downwards; only Arrange() converts to the nodes' upward y.
 */
#include "Engine/Ui/LayoutGroup.h"

#include "Engine/Ui/Label.h"

REGISTER_COMPONENT(Row);
REGISTER_COMPONENT(Column);
REGISTER_COMPONENT(Grid);
REGISTER_COMPONENT(SizeFitter);

// ---- all groups -----------------------------------------------------------------------------------------------------

void LayoutGroup::OnEnable() {
    Arranger::OnEnable();
    stale = true;
}

void LayoutGroup::Take(const AuthoredPadding& authored, const std::optional<LayoutAnchor>& anchor) {
    const float* all = std::get_if<float>(&authored);
    auto [left, top, right, bottom] = all ? std::array{*all, *all, *all, *all} : std::get<1>(authored);
    padding = {left, top, right, bottom};
    if (anchor) align = *anchor;
}

std::vector<LayoutGroup::Place> LayoutGroup::Children() const {
    std::vector<Place> places;
    for (size_t i = 0; i < node.ChildCount(); ++i) {
        Node& child = node.Child(i);
        if (child.ActiveSelf() && !child.ignoreLayout) places.push_back({&child, {{0, 0}, child.Size()}});
    }
    return places;
}

Vec2 LayoutGroup::ContentSize() const {
    auto places = Children();
    Vec2 edges(padding.left + padding.right, padding.top + padding.bottom);
    return Lay(places, node.Size() - edges) + edges;
}

bool LayoutGroup::Arrange() {
    auto places = Children();
    Lay(places, node.Size() - Vec2(padding.left + padding.right, padding.top + padding.bottom));
    // The comparison comes after Lay(), so a change of padding, alignment or node size counts as
    // soon as it moves or resizes a place.
    if (!std::exchange(stale, false) && places == last && lastFamily == node.Family()) return false;
    last = places;
    lastFamily = node.Family();

    bool changed = false;
    for (const Place& place : places) {
        Node::Frame frame = place.node->GetFrame();
        Vec2 corner = place.area.min + Vec2(padding.left, padding.top);
        frame.anchorMin = frame.anchorMax = {0, 1};
        // The position is that of the pivot, measured from the parent's upper left corner. A child
        // of 100 by 40 at corner (10, 20) with a central pivot gets (60, -40).
        frame.position = {corner.x + frame.pivot.x * place.area.size.x,
                          -corner.y - (1 - frame.pivot.y) * place.area.size.y};
        frame.size = place.area.size;
        // Only a new size is reported, not a mere move. It must be compared before SetFrame()
        // overwrites it.
        changed |= place.node->Size() != place.area.size;
        place.node->SetFrame(frame);
    }
    return changed;
}

// ---- rows and columns -----------------------------------------------------------------------------------------------

void LineGroup::Apply(const Authored& authored) {
    spacing = authored.spacing;
    stretch = authored.stretch;
    Take(authored.padding, authored.align);
}

Vec2 LineGroup::Lay(std::vector<Place>& places, Vec2 available) const {
    const int across = 1 - along;
    // Without the lower bound of 1, an empty group would wrap the unsigned count around.
    const float gaps = spacing * static_cast<float>(std::max<size_t>(places.size(), 1) - 1);
    const Vec2 where(align.min.x, 1 - align.min.y);  // from the upper left
    Vec2 need(0);
    for (const Place& place : places) {
        need[along] += place.area.size[along];
        need[across] = std::max(need[across], place.area.size[across]);
    }
    need[along] += gaps;
    // With 300 available, children of 80 and 100 and a spacing of 10 need 190; centred, they start
    // at 55 and 145.
    float next = (available[along] - need[along]) * where[along];
    if (stretch == Stretch::Both) next = 0;
    for (Place& place : places) {
        Rect& area = place.area;
        if (stretch != Stretch::None) area.size[across] = available[across];
        if (stretch == Stretch::Both)
            area.size[along] = std::max(0.0f, available[along] - gaps) / static_cast<float>(places.size());
        area.min[along] = next;
        area.min[across] = (available[across] - area.size[across]) * where[across];
        next += area.size[along] + spacing;
    }
    return need;
}

// ---- grids ----------------------------------------------------------------------------------------------------------

void Grid::Apply(const Authored& authored) {
    cell = authored.cell;
    spacing = authored.spacing;
    columns = authored.columns;
    Take(authored.padding, authored.align);
}

int Grid::Columns() const {
    if (columns > 0) return columns;
    float available = node.Size().x - padding.left - padding.right;
    // Each column but the last is followed by a gap, so one extra gap makes this a plain division:
    // a width of 320 with cells of 100 and gaps of 10 gives 330 / 110 = 3. The 0.01 absorbs
    // rounding errors. Lay() divides by the result, so it is at least 1.
    return std::max(1, static_cast<int>((available + spacing.x + 0.01f) / std::max(1.0f, cell.x + spacing.x)));
}

Vec2 Grid::Lay(std::vector<Place>& places, Vec2 available) const {
    const int across = Columns(), count = static_cast<int>(places.size());
    // Rounds up: 7 children in 3 columns take 3 rows.
    const int rows = (count + across - 1) / across;
    auto length = [&](int axis, int cells) {
        return cells > 0 ? static_cast<float>(cells) * (cell[axis] + spacing[axis]) - spacing[axis] : 0;
    };
    const Vec2 need(length(0, std::min(across, count)), length(1, rows));
    const Vec2 start = (available - need) * Vec2(align.min.x, 1 - align.min.y);
    for (int i = 0; i < count; ++i) {
        places[static_cast<size_t>(i)].area = {start + Vec2(i % across, i / across) * (cell + spacing), cell};
    }
    return need;
}

// ---- size fitter ----------------------------------------------------------------------------------------------------

bool SizeFitter::Arrange() {
    const auto* group = node.Get<LayoutGroup>();
    const Graphic* shown = node.Get<Label>();
    if (!shown) shown = node.Get<Graphic>();
    if ((!group && !shown) || (!width && !height)) return false;
    // A group takes precedence over a graphic on the same node, such as a background.
    Vec2 wanted = group ? group->ContentSize() : shown->PreferredSize(), size = node.Size();
    if (!width) wanted.x = size.x;
    if (!height) wanted.y = size.y;
    if (glm::distance(wanted, size) < 0.01f) return false;
    node.SetSize(wanted);
    return true;
}
