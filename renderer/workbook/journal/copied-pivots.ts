import type { EditJournal, SheetId } from "./edit-journal.ts";

/**
 * Gives a copied sheet its own pivot tables. A save copies those of the file as it has them, so changes since then are
 * recorded for the copies, too. `stored` has the paths of the parts in the file. Returns those of the changed copies.
 */
export function copyPivots(
  { pivotAdds, pivotRefreshUpdates, sheets }: EditJournal,
  source: SheetId,
  copy: SheetId,
  stored: readonly string[],
): ReadonlyMap<string, string> {
  pivotAdds.push(
    ...pivotAdds.filter(({ sheetId }) => sheetId === source).map((pivot) => ({ ...pivot, sheetId: copy })),
  );
  const mark = crypto.randomUUID().slice(0, 8);
  const ofSource = sheets.added.get(source)?.partNames;
  return new Map(
    stored.flatMap((path, at) => {
      const update = pivotRefreshUpdates.get(ofSource?.get(path) ?? path);
      if (!update) return [];
      const own = path.replace(/[^/]*$/, `copy-${mark}-${at + 1}.xml`);
      pivotRefreshUpdates.set(own, {
        ...update,
        sheetId: copy,
        ...(update.relayout && { relayout: { ...update.relayout, sheetId: copy } }),
        ...(update.removePivotPath && { removePivotPath: own }),
      });
      return [[path, own] as const];
    }),
  );
}
