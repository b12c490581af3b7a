// Headers that every screen needs; compiled once.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "Data/Tables/All.h"
#include "Engine/Log.h"
#include "Engine/Motion/Animator.h"
#include "Engine/Motion/Tween.h"
#include "Framework/LocalizationManager.h"
#include "Framework/Ui/View.h"
#include "Protocol/GDRole.h"
#include "Rpc/Sender.h"
