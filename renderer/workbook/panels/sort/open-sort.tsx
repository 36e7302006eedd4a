/**
 * Opens the dialog for sorting by several columns. If a single cell is selected, the list around it is sorted, as with
 * all commands for data.
 */
import { columnLabel } from "../../../../shared/workbook/index.ts";
import { showDialog } from "../../../ui-kit/index.ts";
import { markCells } from "../../dialogs/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { hasHeaderRow, movableAreaOf, rangeOf } from "../../tables/index.ts";
import { activeCellOf, type GridTarget, readyToOpen, type ViewCommandContext } from "../../view/index.ts";
import { SortDialog, type SortKey } from "./sort-dialog.tsx";
import { t } from "./texts.ts";

export async function openSort(target: GridTarget, _: string, context: ViewCommandContext): Promise<void> {
  const { api, workbook, sheet } = target;
  await keepTyping(workbook);
  const active = activeCellOf(target).getColumn();
  const area = await readyToOpen(context, (waiting) => movableAreaOf(target, waiting));
  if (!area) return;
  const columns = Array.from({ length: area.endColumn - area.startColumn + 1 }, (_, at) => {
    const column = area.startColumn + at;
    const title = sheet.getRange(area.startRow, column).getDisplayValue();
    return { column, name: t.columnNamed({ col: columnLabel(column) }), title };
  });
  const markAsBefore = markCells(target, area);
  const sort = (keys: readonly SortKey[], hasTitle: boolean) =>
    api.executeCommand("sheet.command.sort-range", {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      range: rangeOf(area),
      orderRules: keys.map(({ column, direction }) => ({ type: direction, colIndex: column })),
      hasTitle,
    });
  const closed = showDialog((close) => (
    <SortDialog
      columns={columns}
      first={{ column: active, direction: "asc" }}
      startsWithHeaders={hasHeaderRow(target, area, context)}
      sort={sort}
      onClose={() => close()}
    />
  ));
  void closed.then(markAsBefore);
}
