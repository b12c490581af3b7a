/*
 * Scrolls through a long list with few nodes: `cells` holds a run of items in index order that
 * grows and shrinks by lines. Take() and Give() change the run, Measure() lays it out, and Keep()
 * wraps such a change and pushes the content so that one cell stays put. Fill() repeats this until
 * the view is covered, and Settle() also pulls back content that went past an end. Jumps go
 * through Refill() or ShowLine(), which may drop all cells and start again elsewhere.
 */
#include "Engine/Ui/RecyclingList.h"

REGISTER_COMPONENT(RecyclingList);

namespace {
constexpr float Overscan = 80;       // lines this far out of view are kept
constexpr float MinLineLength = 24;  // minimum line length; cells may have no size until they are filled

// Also rounds down the negative indexes of endless lists, where % alone gives a negative
// remainder: in steps of 3, -1 gives -3 and 7 gives 6.
int FloorTo(int value, int step) { return value - (value % step + step) % step; }

int CellsInLine(const LayoutGroup* group, bool vertical) {
    const auto* grid = dynamic_cast<const Grid*>(group);
    return grid && vertical ? grid->Columns() : 1;
}
}  // namespace

void RecyclingList::OnCreate() {
    ScrollArea::OnCreate();
    group = content.Get<LayoutGroup>();
    if (!group && vertical) group = &content.Add<Column>();
    if (!group) group = &content.Add<Row>(), group->align = {{0, 0.5f}, {0, 0.5f}};
}

// ---- the source -----------------------------------------------------------------------------------------------------

void RecyclingList::SetCount(int items) {
    count = items;
    // Cells that were destroyed or moved elsewhere are forgotten, not returned to the source.
    std::erase_if(cells, [&](const Cell& cell) { return !cell.node || cell.node->Parent() != &content; });
    // The run is sorted, so cells beyond the new count sit at its end. Nothing is added here.
    size_t valid = cells.size();
    while (count >= 0 && valid > 0 && cells[valid - 1].index >= count) --valid;
    Give(valid, cells.size());
}

void RecyclingList::Refill(int start) {
    Stop();
    scrolling.Cancel();
    // Drops lost cells first, so that Give() returns only those that are still in the content.
    SetCount(count);
    Give(0, cells.size());
    atEnd = count > 1 && start >= count - 1;
    across = CellsInLine(group, vertical);
    if (count > 0) start = std::clamp(start, 0, count - 1);
    // Begins with the whole line of the item: for item 7 in lines of 3 it takes 6 to 8. Without a
    // source the list stays empty.
    if (source && sourceLife && count != 0) Take(FloorTo(start, across));
    Measure();
    // Puts the start of the content at the start of the view. Settle() then adds lines and closes
    // a gap at the end.
    Push(Along(), GapOn(Along()).start);
    Settle();
}

void RecyclingList::RefreshCells() {
    if (!sourceLife) return;
    if (cells.empty() && count > 0) return Refill(count - 1);  // The items in view are gone.
    // A copy, because ProvideData() may change the list.
    for (const Cell& cell : std::vector(cells)) {
        if (cell.node) source->ProvideData(*cell.node, cell.index);
    }
    Arrange();
}

// ---- cells ----------------------------------------------------------------------------------------------------------

void RecyclingList::Give(size_t from, size_t to) {
    // The cells leave the list before the source hears of it, so a source that calls back into the
    // list doesn't meet cells that it is taking back.
    std::vector<Cell> given(cells.begin() + static_cast<ptrdiff_t>(from), cells.begin() + static_cast<ptrdiff_t>(to));
    cells.erase(cells.begin() + static_cast<ptrdiff_t>(from), cells.begin() + static_cast<ptrdiff_t>(to));
    for (const Cell& cell : given) {
        if (cell.node && sourceLife) source->ReturnObject(*cell.node);
    }
}

// Expects the first index of a line next to the run, or of any line if there are no cells. The
// last line may be short: with 8 items in lines of 3, index 6 adds only 6 and 7.
void RecyclingList::Take(int from) {
    bool before = !cells.empty() && from < cells.front().index;
    int to = from + across;
    if (count >= 0) to = std::min(to, count);
    size_t place = before ? 0 : cells.size();
    for (int index = from; index < to; ++index, ++place) {
        Node& cell = source->GetObject(index);
        cell.SetParent(content, Keep::Local);
        // Siblings are kept in the order of `cells`, which FirstInView() and Fill() take to be the
        // order on screen.
        if (before)
            cell.SetSiblingIndex(place);
        else
            cell.ToFront();
        cells.insert(cells.begin() + static_cast<ptrdiff_t>(place), {index, cell});
        source->ProvideData(cell, index);
    }
}

// The content gets the length that its cells need, then the group places them again in the new
// size. Start() and GapOn() are only right after this.
void RecyclingList::Measure() {
    ArrangeNow(content);
    Vec2 size = content.Size();
    size[Along()] = group->ContentSize()[Along()];
    if (size != content.Size()) content.SetSize(size);
    group->Arrange();  // also while it is inactive
}

// ---- the visible range ----------------------------------------------------------------------------------------------

bool RecyclingList::HasMore(bool end) const {
    if (cells.empty() || !sourceLife) return false;
    // An endless list has more on both sides, so Beyond() reports no overscroll for it while it
    // has cells.
    return count < 0 || (end ? cells.back().index + 1 < count : cells.front().index > 0);
}

// Negative if the cell starts before the view. On Y it counts down from the content's top edge:
// with the content 100 past the start, a cell 130 below that edge gives 30.
float RecyclingList::Start(const Node& cell) const {
    Rect area = cell.LocalRect();
    Vec2 at(cell.Position());
    if (Along() == X) return GapOn(X).start + (at.x + area.min.x - content.LocalRect().min.x) * content.Scale().x;
    return GapOn(Y).start + (content.LocalRect().Max().y - at.y - area.Max().y) * content.Scale().y;
}

size_t RecyclingList::FirstInView() const {
    // Starts of -50, -10 and 40 give the second cell. The cells of a grid line share one start, so
    // there it is the last cell of its line.
    size_t first = 0;
    while (first + 1 < cells.size() && Start(*cells[first + 1].node) <= 0) ++first;
    return first;
}

// The cell must survive the change, but its index may shift. If a new line of 100 in front moves
// it from 30 to 130, the push of 100 brings it back to 30.
void RecyclingList::Keep(size_t cell, const std::function<void()>& change) {
    Ref<Node> stays = cells[cell].node;
    float before = Start(*stays);
    change();
    Measure();
    Push(Along(), Start(*stays) - before);
}

// Lines are added while a gap shows but removed only beyond Overscan, so that the loops don't undo
// each other. When the first line goes, the first cell of the second line is the one kept in
// place.
void RecyclingList::Fill() {
    if (cells.empty() || !sourceLife) return;
    const int along = Along();
    const auto line = static_cast<size_t>(across);
    // Cells without a size would never close the gap, so the number of lines is limited: a view of
    // 480 allows 22.
    const auto most = static_cast<size_t>(viewport.Size()[along] / MinLineLength + 2) * line;
    while (cells.size() < most) {
        Gap gap = GapOn(along);
        if (gap.end > 0 && HasMore(true))
            Keep(0, [&] { Take(cells.back().index + 1); });
        else if (gap.start > 0 && HasMore(false))
            Keep(0, [&] { Take(cells.front().index - across); });
        else
            break;
    }
    while (cells.size() > line && Start(*cells[line].node) < -Overscan) Keep(line, [&] { Give(0, line); });
    // Where the last line begins, even if it is short: 8 cells in lines of 3 give 6.
    auto lastLine = [&] { return (cells.size() - 1) / line * line; };
    while (cells.size() > line && Start(*cells[lastLine()].node) > viewport.Size()[along] + Overscan) {
        Keep(0, [&] { Give(lastLine(), cells.size()); });
    }
}

void RecyclingList::Settle() {
    // A push can uncover room that Fill() covers with cells of another size, which moves the ends
    // again; hence several rounds.
    for (int i = 0; i < 4; ++i) {
        Fill();
        float beyond = Beyond(Along());
        if (atEnd && beyond == 0) beyond = GapOn(Along()).end;
        if (std::abs(beyond) < 0.01f) break;
        Push(Along(), -beyond);
    }
}

bool RecyclingList::Arrange() {
    size_t before = cells.size();
    SetCount(count);
    if (cells.empty()) return false;
    // The run may have a hole or lines of the wrong width now, so it is built again from its first
    // cell.
    if (cells.size() < before || across != CellsInLine(group, vertical)) return Refill(cells.front().index), false;
    // Changes nothing but measures again: cells may have grown or shrunk, and the first one in
    // view stays in place.
    Keep(FirstInView(), [] {});
    if (atEnd)
        Settle();
    else
        Fill();
    ScrollArea::Arrange();
    return false;
}

// ---- scrolling ------------------------------------------------------------------------------------------------------

void RecyclingList::OnDragBegin() {
    atEnd = false;
    scrolling.Cancel();
}

float RecyclingList::LineLength() const {
    // 10 cells in lines of 3 make 4 lines, so a content length of 400 gives 100. The result is at
    // least 1, because callers divide by it.
    float lines = std::ceil(static_cast<float>(cells.size()) / static_cast<float>(across));
    return std::max(1.0f, content.Size()[Along()] * content.Scale()[Along()] / std::max(1.0f, lines));
}

RecyclingList::Hidden RecyclingList::Estimate() const {
    if (cells.empty() || count < 0) return {0, 0};
    Gap gap = GapOn(Along());
    // Rounds up to whole lines: with 20 items in lines of 3 and 14 as the last index, 5 items
    // follow in 2 lines.
    int after = (count - cells.back().index - 1 + across - 1) / across;
    return {std::max(0.0f, static_cast<float>(cells.front().index / across) * LineLength() - gap.start),
            std::max(0.0f, static_cast<float>(after) * LineLength() - gap.end)};
}

float RecyclingList::PartOn(int axis) const {
    if (axis != Along()) return ScrollArea::PartOn(axis);
    Hidden hidden = Estimate();
    // Testing the end first also avoids 0 / 0 when nothing is hidden.
    return hidden.after < 0.5f ? 1 : hidden.before / (hidden.before + hidden.after);
}

float RecyclingList::ShownOn(int axis) const {
    if (axis != Along()) return ScrollArea::ShownOn(axis);
    Hidden hidden = Estimate();
    float view = std::max(1.0f, viewport.Size()[axis]);
    return view / (view + hidden.before + hidden.after);
}

void RecyclingList::SetPart(int axis, float part) {
    if (axis != Along()) return ScrollArea::SetPart(axis, part);
    if (cells.empty() || count < 0) return;
    // Estimates could miss the end, so Refill() goes there by index and keeps it in view.
    if (part >= 1) return Refill(count - 1);
    Hidden hidden = Estimate();
    Stop();
    OnDragBegin();
    ShowLine(part * (hidden.before + hidden.after) / LineLength());
}

void RecyclingList::ShowLine(float line) {
    if (count >= 0) line = std::clamp(line, 0.0f, static_cast<float>((count - 1) / across));
    int index = static_cast<int>(std::floor(line)) * across;
    // If the target is fewer than ten lines back, the lines in between are added and the present
    // cells stay. One further back, or behind the last cell, starts a new run.
    bool near = index < cells.front().index && cells.front().index - index < 10 * across;
    while (near && index < cells.front().index) Keep(0, [&] { Take(cells.front().index - across); });
    auto wanted = std::ranges::find(cells, index, &Cell::index);
    if (wanted == cells.end()) {
        Give(0, cells.size());
        Take(index);
        Measure();
        wanted = cells.begin();
    }
    float start = Start(*wanted->node);
    auto next = wanted + std::min<ptrdiff_t>(across, cells.end() - wanted);
    float length = next == cells.end() ? LineLength() : Start(*next->node) - start;
    Push(Along(), start + (line - std::floor(line)) * length);
    Settle();
}

Task<> RecyclingList::ScrollTo(int index, RealSeconds time, Curve curve) {
    scrolling.Cancel();
    return scrolling = Scroll(index, time, std::move(curve));
}

Task<> RecyclingList::Scroll(int index, RealSeconds time, Curve curve) {
    if (cells.empty()) co_return;
    Stop();
    atEnd = false;
    size_t first = FirstInView() / static_cast<size_t>(across) * static_cast<size_t>(across);
    float from = static_cast<float>(cells[first].index / across) - Start(*cells[first].node) / LineLength();
    float to = std::floor(static_cast<float>(index) / static_cast<float>(across));
    if (count >= 0) {  // clamp the target, so that the easing ends at the list's end
        float lines = std::ceil(static_cast<float>(count) / static_cast<float>(across));
        to = std::clamp(to, 0.0f, std::max(0.0f, lines - viewport.Size()[Along()] / LineLength()));
    }
    // A time of 0 skips the loop and jumps. The list may be emptied between frames, so it is
    // checked after each wait.
    for (RealSeconds begin = Loop().RealTime(); Loop().RealTime() - begin < time;) {
        co_await NextFrame();
        float part = static_cast<float>((Loop().RealTime() - begin) / time);
        if (part < 1 && !cells.empty()) ShowLine(Lerp(from, to, curve.At(part)));
    }
    if (!cells.empty()) ShowLine(static_cast<float>(index / across));
}
