// Tables of shops, products, subscriptions and triggered offers.
#pragma once

#include <array>

#include "Data/Enums.h"
#include "Data/Lists.h"
#include "Data/Reward.h"

namespace Table {

enum class ShopTriggerType { SkinType = 400 };  // The value is a shop id.

struct ShopProduct;

struct Shop {  // 2 daily, 6 diamonds, 7 VIP, 200 triggered, 300 weekly myth, 400 skins, 1000 growing package.
    KEYED_TABLE(Shop, int);
    static constexpr int Unread[] = {1};

    int Id = 0;
    bool IsResettable = false;  // The daily reset clears its purchase counts.
    float Duration = 0;         // In seconds, for time-limited shops.

    std::string GetPlacement() const;  // The shop's name in analytics.
    static const std::vector<const ShopProduct*>& GetProducts(int shop) { return GroupOf<ShopProduct>(shop); }
};

struct ShopSubscribe {
    KEYED_TABLE(ShopSubscribe, int);
    static constexpr int Unread[] = {1};

    int Id = 0;  // The product.
    int MaillFormatId = 0;
    int DurationDays = 0;
    Reward Reward_1, Reward_2, Reward_3;

    std::vector<Reward> Rewards;
};

struct ShopTrigger {  // The events that trigger an offer.
    KEYED_TABLE(ShopTrigger, int);
    static constexpr int Unread[] = {1, 2, 9, 11};

    struct TriggerContext {
        EShopTriggerType TriggerType{};
        std::vector<float> TriggerParams;
    };

    int Id = 0;  // The product.
    int ScheduleId = 0;
    std::array<TriggerContext, 2> TriggerContexts;
    float Duration = 0;  // Seconds for which the offer lasts.
    float Cooltime = 0;  // Seconds before it can be triggered again.
    int MaxShowCount = 0;
    bool IsRepeatBuy = false;
    bool IsExpendBuyLimit = false;
    std::string ResourcePath;
    std::string IconResourceName;

    static std::vector<const ShopTrigger*> GetShopTriggers(EShopTriggerType type);
    bool HasTriggerType(EShopTriggerType type) const;
    std::vector<float> GetTriggerParams(EShopTriggerType type) const;
};

struct ShopProduct {
    KEYED_TABLE(ShopProduct, int);
    static constexpr int Unread[] = {3};

    int Id = 0;
    int SlotIndex = 0;
    int ShopId = 0;
    std::string Name;
    EShopProductPayType PayType{};
    int CostId = 0;  // The item that pays for it.
    bool ShowSale = false;
    float Sale = 0;       // The discount in per cent.
    float Efficient = 0;  // Value for money, as a factor.
    int CostPrice = 0;
    float USD = 0;  // In hundredths of a yuan, despite the name.
    std::string StoreProductId;
    int Count = 0;
    int BuyLimit = 0;  // 0 for no limit.
    int Cooltime = 0;  // Seconds until the purchase count resets.
    float Weight = 0;  // The weight in the daily shop's draw.
    Reward Reward_1, Reward_2, Reward_3, Reward_4;
    bool IsFirstDouble = false;
    bool CanTrigger = false;
    std::string IconSkeleton;
    std::string IconTitlePicture;
    std::string IconTitleName;
    std::string DescL;
    std::string DescR;
    std::string ColorMain;
    std::string ColorSecond;
    std::string IconButtonPicture;

    std::vector<Reward> Rewards;
    const Table::Shop* Shop = nullptr;
    const ShopTrigger* Trigger = nullptr;
    const ShopSubscribe* Subscribe = nullptr;

    bool HasTrigger() const { return Trigger != nullptr; }
    bool HasSubscribe() const { return Subscribe != nullptr; }
    bool IsDailyFree() const;
    bool IsDailyProduct() const;
    int GetCostType() const;  // For analytics: 1 gold, 2 diamonds, 3 money, 4 free, 5 a video, 0 any other item.
    std::string IconResourcePath() const { return "Icon/ShopProduct/" + IconSkeleton; }
    std::string IconTitlePath() const { return "Icon/ShopProduct/" + IconTitleName; }
    static bool IsTypeOfShopTrigger(ShopTriggerType type);  // Whether that shop has a product with the shop's own id.

    static void LinkAll() { MakeGroups(&ShopProduct::ShopId); }
    void Link();
};

struct ShopConfig {
    CONFIG_TABLE(ShopConfig);
    static constexpr int Unread[] = {22, 23};

    // These are product ids. The shop screens look some of them up by position.
    std::vector<int> RelicBoxIds;
    std::vector<int> Relic10BoxIds;
    std::vector<int> MythicalProductIds;
    int RecruitBoxId = 0;  // The box group that shows the recruiting odds.
    int DailyShopMaxCount = 0;
    std::vector<int> DailyShopFreeProductIds;
    int FreeGoldProductId = 0;
    int AdsGoldProductId = 0;
    std::vector<int> GoldProductIds;
    std::vector<int> MythicStoneProductIds;
    int DailyShopAdsResetCount = 0;
    int DailyShopCostResetCount = 0;
    int VIPProductId = 0;
    int VVIPProductId = 0;
    std::vector<int> DailyEfficients;  // The daily shop's discounts, and their weights.
    std::vector<float> DailyEfficientWeights;
    Reward FirstPurchaseReward;
    std::vector<int> StepPackageIds;
    int UnitPackage1Id = 0;
    int UnitPackage2Id = 0;
    int DailyTriggerPackageNotiCount = 0;
    int NewbeePackageId = 0;
    int VipEarlyBuyDays = 0;
    int VipRepurchaseBonusDays = 0;

    // These resolve the id lists; an unknown id gives null.
    using Products = std::vector<const ShopProduct*>;
    static Products RelicBoxs() { return ProductsOf(Get().RelicBoxIds); }
    static Products Relic10Boxs() { return ProductsOf(Get().Relic10BoxIds); }
    static Products MythicalProducts() { return ProductsOf(Get().MythicalProductIds); }
    static Products DailyShopFreeProducts() { return ProductsOf(Get().DailyShopFreeProductIds); }
    static Products GoldProduct() { return ProductsOf(Get().GoldProductIds); }
    static Products MythicStoneProducts() { return ProductsOf(Get().MythicStoneProductIds); }
    static Products StepPackages() { return ProductsOf(Get().StepPackageIds); }
    static const ShopProduct* FreeGoldProduct() { return ShopProduct::Get(Get().FreeGoldProductId); }
    static const ShopProduct* AdsGoldProduct() { return ShopProduct::Get(Get().AdsGoldProductId); }
    static const ShopProduct* UnitPackage1() { return ShopProduct::Get(Get().UnitPackage1Id); }
    static const ShopProduct* UnitPackage2() { return ShopProduct::Get(Get().UnitPackage2Id); }
    static const ShopProduct* NewBeePackage() { return ShopProduct::Get(Get().NewbeePackageId); }

    static int GetDailyShopAdsResetCount(int dailyLuckId);
    static int GetDailyShopCostResetCount(int dailyLuckId);

  private:
    static Products ProductsOf(const std::vector<int>& ids);
};

}  // namespace Table
