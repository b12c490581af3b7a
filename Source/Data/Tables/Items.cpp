#include "Data/Tables/Items.h"

#include "Data/TableInfo.h"

namespace Table {

REGISTER_TABLE(Text);
REGISTER_TABLE(ConfigVer);
REGISTER_TABLE(MailFormat);

}  // namespace Table
