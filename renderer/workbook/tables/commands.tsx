import { areaAddress } from "../../../shared/workbook/index.ts";
import { defineMessages, showDialog } from "../../ui-kit/index.ts";
import { keepTyping } from "../grid/index.ts";
import { changeFile, TABLE_EXECUTORS } from "../plans/index.ts";
import { activeCellOf, type CommandHandlers, onSelection } from "../view/index.ts";
import { dataAreaOf } from "./data-range.ts";
import { tableAt } from "./data-region.ts";
import { TableDialog } from "./table-dialog.tsx";

const t = defineMessages({
  madePlain: ["表格“{name}”已转换为普通区域。", 'The table "{name}" is a plain range now.'],
});

export const TABLE_COMMANDS: CommandHandlers = {
  "table-to-range": onSelection(async (target, _, context) => {
    await keepTyping(target.workbook);
    const state = context.lazyWorkbookRef.current;
    const table = state && tableAt(state, target.sheet, activeCellOf(target));
    if (!table) return;
    const sheetId = target.sheet.getSheetId();
    await changeFile(context, async (file) =>
      TABLE_EXECUTORS.delete_table(file, { op: "delete_table", sheetId, tableName: table.name }),
    );
    context.setMessage(t.madePlain({ name: table.name }));
  }),
  "table-open": onSelection(async ({ workbook, sheet, range }, _, context) => {
    await keepTyping(workbook);
    const start = areaAddress(await dataAreaOf({ sheet, range }, context));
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
