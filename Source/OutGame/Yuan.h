// Prices in money as the shop's screens spell them. Amounts are hundredths of a yuan, as in ShopProduct::USD.
#pragma once

#include <string>

enum class YuanStyle {
    Shortest,  // "6元", "64.5元"
    Package,   // "9.9元" up to ten yuan, whole yuan above that, and "None" without a price.
    Symbol,    // "¥6"
};

std::string Yuan(float usd, YuanStyle style = YuanStyle::Shortest);

// A package's price before its discount of `sale` per cent, at most 648 yuan. It is rounded as the sale price is.
std::string YuanBeforeSale(float usd, float sale);
