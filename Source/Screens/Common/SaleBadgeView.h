// A badge with a product's discount or extra value: "20% 折扣".
#pragma once

#include "Framework/Ui/View.h"

namespace Table {
struct ShopProduct;
}

struct SaleBadgeParam {
    const Table::ShopProduct* TableData = nullptr;
    static SaleBadgeParam Example();
};

class SaleBadgeView final : public View<SaleBadgeParam> {
    WIDGET(Label, foldValueText);
    WIDGET(Label, foldTypeText);
    void OnRefresh(const Param& param) override;
};
