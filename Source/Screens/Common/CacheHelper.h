// For the buttons that clear the cache, on the title page and in the settings.
#pragma once

namespace CacheHelper {
void ClearGameCache();  // Deletes downloaded images; they are fetched again on demand.
}
