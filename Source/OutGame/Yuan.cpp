/*
 * Formats hundredths of a yuan as price texts, with one shared path for package prices before and
 * after a discount.
 */
#include "OutGame/Yuan.h"

#include <algorithm>

#include "Engine/Format.h"

static constexpr float PerYuan = 100;

static std::string PackageText(float amount, float salePrice) {
    if (!(amount > 0)) return "None";  // This includes NaN, from a free package with a full discount.
    return Format(salePrice > 10 * PerYuan ? "{0:0}元" : "{0:0.##}元", amount / PerYuan);
}

std::string Yuan(float usd, YuanStyle style) {
    if (style == YuanStyle::Package) return PackageText(usd, usd);
    return Format(style == YuanStyle::Symbol ? "¥{0}" : "{0}元", usd / PerYuan);
}

std::string YuanBeforeSale(float usd, float sale) {
    constexpr float Highest = 648 * PerYuan;
    // 990 at 50 per cent gives 1980, "19.8元", with decimals because the sale price is below ten
    // yuan. A full discount divides by zero, and the cap turns that infinity into 648.
    return PackageText(std::min(usd / (1 - sale * 0.01f), Highest), usd);
}
