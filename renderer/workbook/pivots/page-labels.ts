/** Writes the cells above a pivot table with the names and choices of its report filters. */
import { isSameJson } from "../../../shared/index.ts";
import { areaAddress, type WorkbookPivotAdd, type WorkbookPivotDefinition } from "../../../shared/workbook/index.ts";
import { areaFrom, gridContent, type PlanTarget, sheetOf, writeGridCells } from "../plans/index.ts";
import { type FilePivot, lacksRowLines } from "../view/index.ts";
import { memberText } from "./recompute/members.ts";
import { PivotRefusal } from "./refusal.ts";
import { t } from "./texts.ts";

/** The name of a report filter, and the text for its chosen members. */
interface PageLabel {
  readonly name: string;
  readonly chosen: string;
}

export function pageLabelsOf(definition: WorkbookPivotDefinition): PageLabel[] {
  const { fields, fieldItems, pageFields } = definition;
  return pageFields.map(({ field, item }) => {
    const items = fieldItems[field] ?? [];
    const shown = item === null ? items.filter(({ x, hidden }) => x !== null && !hidden) : [items[item]];
    const isWhole = item === null && !items.some(({ hidden }) => hidden);
    const only = memberText(fields[field]?.sharedItems[shown[0]?.x ?? -1]) || t.appBlank();
    const chosen = isWhole ? t.allMembers() : shown.length === 1 ? only : t.someMembers();
    return { name: fields[field]?.name ?? "", chosen };
  });
}

/** The labels that the file should have. If it has no lines yet, the texts for the chosen members are unknown. */
export function pageLabelsInFile(definition: WorkbookPivotDefinition): PageLabel[] {
  const labels = pageLabelsOf(definition);
  return lacksRowLines(definition) ? labels.map(({ name }) => ({ name, chosen: "" })) : labels;
}

export function pageLabelsOfNew({ fieldNames, pageFieldIndices = [], pageItems = [] }: WorkbookPivotAdd): PageLabel[] {
  return pageFieldIndices.map((index) => {
    const { items = [], hidden = [] } = pageItems.find(({ field }) => field === index) ?? {};
    const shown = items.filter((_, at) => !hidden.includes(at));
    const only = shown[0] || t.appBlank();
    const chosen = hidden.length === 0 ? t.allMembers() : shown.length === 1 ? only : t.someMembers();
    return { name: fieldNames[index] ?? "", chosen };
  });
}

/** Some programs draw a button above their pivot tables, which files contain as text. Report filters may replace it. */
const FILTER_BUTTONS: ReadonlySet<unknown> = new Set(["Filter", "筛选", "过滤"]);

/**
 * Moves the labels of report filters, and adds or removes some. Remaining labels keep their texts, unless another
 * choice was made. Refuses if other contents are in the way.
 */
export async function movePageLabels(
  target: PlanTarget,
  { sheetId, location: { startRow, startColumn } }: Pick<FilePivot, "sheetId" | "location">,
  former: readonly PageLabel[],
  pages: readonly PageLabel[],
): Promise<void> {
  if (isSameJson(former, pages)) return;
  const rowsAbove = pages.length > 0 ? pages.length + 1 : 0;
  if (startRow < rowsAbove)
    throw new PivotRefusal(`Report filters stand above the pivot table, which needs ${rowsAbove} rows for them.`, () =>
      t.noRoomAbove({ count: rowsAbove }),
    );
  // There is a free row between the labels and the table.
  const [firstFormer, first] = [startRow - 1 - former.length, startRow - 1 - pages.length];
  const top = Math.max(0, Math.min(firstFormer, first));
  const cells = await target.readCells(sheetId, areaFrom(top, startColumn, startRow - 1 - top, 2));
  target.assertCurrent();
  const read = (row: number) => [cells.at(row, startColumn).value, cells.at(row, startColumn + 1).value] as const;
  const isFormer = (row: number) => firstFormer >= 0 && row >= firstFormer && read(row)[0] !== null;
  const rows = Array.from({ length: startRow - 1 - top }, (_, at) => top + at);
  const isButton = (row: number) => row === firstFormer - 1 && FILTER_BUTTONS.has(read(row)[0]) && !read(row)[1];
  const isFilled = (row: number) => !isButton(row) && read(row).some((value) => value !== null && value !== "");
  const filled = rows.find((row) => !isFormer(row) && isFilled(row));
  if (filled !== undefined) {
    // In the file, the labels may be in other cells.
    if (pages.every(({ name }) => former.some((one) => one.name === name))) return;
    const area = areaAddress(areaFrom(filled, startColumn, 1, 2));
    throw new PivotRefusal(`Report filters stand above the pivot table and need ${area}, where cells are filled.`, () =>
      t.filledAbove({ area }),
    );
  }
  const texts = rows.map((row) => {
    const page = pages[row - first];
    if (!page) return [null, null] as const;
    const known = former.findIndex(({ name }) => name === page.name);
    const shown = known >= 0 && isFormer(firstFormer + known) ? read(firstFormer + known) : undefined;
    const hasNewChoice = former[known]?.chosen !== page.chosen;
    return shown ? ([shown[0], hasNewChoice ? page.chosen : shown[1]] as const) : ([page.name, page.chosen] as const);
  });
  const written = texts.flatMap((line, at) =>
    line.map((value, right) => ({ row: top + at, column: startColumn + right, data: gridContent({ value }) })),
  );
  writeGridCells(target, sheetOf(target, sheetId), written);
}
