// Reaches the screen that draws a record type, for code that doesn't know its class. Unlike Open(), it leaves the
// screen's record as it is. Only ShowAndWait() creates the screen.
//     if (ScreenOf<ChatRoomParam>().IsShow()) ...      ScreenOf<RankParam>().Hide();
#pragma once

#include "Framework/Ui/View.h"

enum class OnCanvas { Scene, Persistent };

class ScreenHandle {
  public:
    ViewBase* Find() const;  // Null if the screen has not been created.
    bool IsShow() const;
    Task<> ShowAndWait() const;
    void Hide() const;
    void Redraw() const;

  protected:
    ScreenHandle(const TypeInfo& record, OnCanvas canvas) : screen(ScreenClass::Drawing(record)), canvas(canvas) {}

  private:
    ViewCanvas* Host() const;

    const ScreenClass& screen;
    OnCanvas canvas;
};

template <class Record>
class ScreenOf final : public ScreenHandle {
  public:
    explicit ScreenOf(OnCanvas canvas = OnCanvas::Scene) : ScreenHandle(TypeOf<Record>(), canvas) {}
};
