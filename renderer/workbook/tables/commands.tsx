import { areaAddress } from "../../../shared/workbook/index.ts";
import { showDialog } from "../../ui-kit/index.ts";
import { changeFile } from "../agents/applying/change-file.ts";
import { TABLE_EXECUTORS } from "../agents/applying/tables.ts";
import { dataAreaOf } from "../ribbon/commands/data-range.ts";
import { type CommandHandlers, keepTyping, onSelection } from "../ribbon/commands/handlers.ts";
import { TableDialog } from "./table-dialog.tsx";

export const TABLE_COMMANDS: CommandHandlers = {
  "table-open": onSelection(async ({ workbook, sheet, range }, _, context) => {
    await keepTyping(workbook);
    const start = areaAddress(dataAreaOf({ sheet, range }, context));
    const sheetId = sheet.getSheetId();
    void showDialog((close) => (
      <TableDialog
        start={start}
        onApply={(choice) =>
          changeFile(context, async (target) =>
            TABLE_EXECUTORS.add_table(target, { op: "add_table", sheetId, ...choice }),
          )
        }
        onClose={() => close()}
      />
    ));
  }),
};
