import type { SparklineGroup, WorkbookFile } from "../../../shared/workbook/index.ts";
import type { EditJournal, SheetId } from "./edit-journal.ts";

export interface ShownSparklineGroup extends SparklineGroup {
  readonly id: string;
}

/** The groups of a sheet as they are now, the file's first. */
export function effectiveSparklineGroups(
  { file, editJournal }: { readonly file: Pick<WorkbookFile, "sheets">; readonly editJournal: EditJournal },
  sheetId: SheetId,
): ShownSparklineGroup[] {
  const stored = file.sheets.find(({ id }) => id === sheetId)?.sparklines ?? [];
  const changes = editJournal.sparklineAdds.filter((change) => change.sheetId === sheetId);
  let groups: ShownSparklineGroup[] = stored.map((group, at) => ({ ...group, id: `file:${sheetId}:${at}` }));
  const shown = ({ id, groupId = id, type, color, cells }: (typeof changes)[number]) => ({
    id: groupId,
    type,
    ...(color !== undefined && { color }),
    cells,
  });
  for (const change of changes) {
    if (!change.operation) continue;
    const taken = new Set(change.cells.map(({ cell }) => cell));
    groups = groups
      .map((group) => ({ ...group, cells: group.cells.filter(({ cell }) => !taken.has(cell)) }))
      .filter(({ cells }) => cells.length > 0);
    if (change.operation === "replace") groups.push(shown(change));
  }
  return [...groups, ...changes.filter(({ operation }) => !operation).map(shown)];
}
