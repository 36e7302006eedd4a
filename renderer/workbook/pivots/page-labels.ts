/** The report filters of a file's pivot table, named in the cells above it. */
import type { WorkbookPivotDefinition } from "../../../shared/workbook/index.ts";
import { areaFrom, gridContent, type PlanTarget, sheetOf, writeGridCells } from "../plans/index.ts";
import type { FilePivot } from "../view/index.ts";
import { memberText } from "./recompute/members.ts";
import { PivotRefusal } from "./refusal.ts";
import { t } from "./texts.ts";

type PageField = WorkbookPivotDefinition["pageFields"][number];

function chosenOf({ fields, fieldItems }: WorkbookPivotDefinition, { field, item }: PageField): string {
  const items = fieldItems[field] ?? [];
  const shown = item === null ? items.filter(({ x, hidden }) => x !== null && !hidden) : [items[item]];
  if (item === null && !items.some(({ hidden }) => hidden)) return t.allMembers();
  if (shown.length !== 1) return t.someMembers();
  return memberText(fields[field]?.sharedItems[shown[0]?.x ?? -1]) || t.appBlank();
}

/** Those that stay keep their texts, as long as these say what is chosen. What else stands there is not written over. */
export async function movePageLabels(
  target: PlanTarget,
  { sheetId, location: { startRow, startColumn } }: Pick<FilePivot, "sheetId" | "location">,
  before: WorkbookPivotDefinition,
  after: WorkbookPivotDefinition,
): Promise<void> {
  const [former, pages] = [before.pageFields, after.pageFields];
  const formerlyChosen = new Map(former.map((page) => [page.field, chosenOf(before, page)]));
  const isChosenAnew = (page: PageField) => formerlyChosen.get(page.field) !== chosenOf(after, page);
  if ((former === pages && !pages.some(isChosenAnew)) || (former.length === 0 && pages.length === 0)) return;
  const rowsAbove = pages.length > 0 ? pages.length + 1 : 0;
  if (startRow < rowsAbove)
    throw new PivotRefusal(`Report filters stand above the pivot table, which needs ${rowsAbove} rows for them.`, () =>
      t.noRoomAbove({ count: rowsAbove }),
    );
  // A row stays free between them and the table.
  const [firstFormer, first] = [startRow - 1 - former.length, startRow - 1 - pages.length];
  const top = Math.max(0, Math.min(firstFormer, first));
  const cells = await target.readCells(sheetId, areaFrom(top, startColumn, startRow - 1 - top, 2));
  target.assertCurrent();
  const read = (row: number) => [cells.at(row, startColumn).value, cells.at(row, startColumn + 1).value] as const;
  const isFormer = (row: number) => firstFormer >= 0 && row >= firstFormer && read(row)[0] !== null;
  const rows = Array.from({ length: startRow - 1 - top }, (_, at) => top + at);
  if (rows.some((row) => !isFormer(row) && read(row).some((value) => value !== null && value !== ""))) return;
  const texts = rows.map((row) => {
    const page = pages[row - first];
    if (!page) return [null, null] as const;
    const known = former.findIndex(({ field }) => field === page.field);
    const shown = known >= 0 && isFormer(firstFormer + known) ? read(firstFormer + known) : undefined;
    const [name, chosen] = shown ?? [after.fields[page.field]?.name ?? "", null];
    return [name, shown && !isChosenAnew(page) ? chosen : chosenOf(after, page)] as const;
  });
  const written = texts.flatMap((line, at) =>
    line.map((value, right) => ({ row: top + at, column: startColumn + right, data: gridContent({ value }) })),
  );
  writeGridCells(target, sheetOf(target, sheetId), written);
}
