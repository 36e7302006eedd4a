/**
 * Gives a copied sheet its own charts, pictures and shapes immediately, although they are only written with the next
 * save.
 */
import type { VisualObject } from "../../../shared/workbook/index.ts";
import { renameSheets } from "../../../xlsx-runtime/formulas/index.ts";
import type { ChartEdit, EditJournal, SheetId } from "./edit-journal.ts";
import { followedChart, followedVisual } from "./moving/moved-records.ts";

interface NamedSheet {
  readonly id: SheetId;
  readonly name: string;
}

interface CopiedVisuals {
  /** The copied objects, as the file describes those of the source sheet. */
  readonly visuals: readonly VisualObject[];
  /** The paths that the copied drawings and charts will have in the file, by the paths of the originals. */
  readonly partNames: ReadonlyMap<string, string>;
}

/** The end of a copied object's id, after the id of the original. */
const MARK = /~[0-9a-f]{8}$/;

/** The id of the original of a copied object. */
export const originalVisualId = (id: string): string | undefined => (MARK.test(id) ? id.replace(MARK, "") : undefined);

/** Adjusts references to the source sheet, so that a copied chart reads the copied cells. */
const toCopy = (source: NamedSheet, copy: NamedSheet) => (reference: string) =>
  renameSheets(reference, [{ from: source.name, to: copy.name }]);

export const visualOfCopy = (visual: VisualObject, id: string, source: NamedSheet, copy: NamedSheet): VisualObject => ({
  ...followedVisual(visual, toCopy(source, copy)),
  id,
  sheetId: copy.id,
});

/** Copies the objects of a sheet. `stored` has those that come from the file. */
export function copyVisuals(
  journal: EditJournal,
  source: NamedSheet,
  copy: NamedSheet,
  stored: readonly VisualObject[],
): CopiedVisuals {
  const { visualAdds, visualEdits, chartEdits, sheets } = journal;
  const mark = crypto.randomUUID().slice(0, 8);
  const idOf = (id: string) => `${id}~${mark}`;
  const paths = [
    ...new Set(stored.flatMap(({ drawingPath, chartPath }) => [drawingPath ?? [], chartPath ?? []].flat())),
  ];
  const own = new Map(paths.map((path, at) => [path, path.replace(/[^/]*$/, `copy-${mark}-${at + 1}.xml`)]));
  const ownPath = (path: string) => own.get(path) ?? path;

  for (const { id, chartPath } of stored) {
    const edit = visualEdits.get(id);
    if (edit) visualEdits.set(idOf(id), { ...edit, sheetId: copy.id, drawingPath: ownPath(edit.drawingPath) });
    const chartEdit = chartPath === undefined ? undefined : chartEdits.get(chartPath);
    if (chartPath !== undefined && chartEdit)
      chartEdits.set(ownPath(chartPath), followedChart(chartEdit, toCopy(source, copy)));
  }
  const added = visualAdds.filter(({ sheetId }) => sheetId === source.id);
  visualAdds.push(...added.map((visual) => visualOfCopy(visual, idOf(visual.id), source, copy)));
  // If the source is itself an unsaved copy, the objects still come from the original sheet in the file.
  const inFile = sheets.added.get(source.id)?.partNames ?? new Map(paths.map((path) => [path, path]));
  return {
    visuals: stored.map(({ drawingPath, chartPath, ...visual }) => ({
      ...visual,
      id: idOf(visual.id),
      sheetId: copy.id,
      ...(drawingPath !== undefined && { drawingPath: ownPath(drawingPath) }),
      ...(chartPath !== undefined && { chartPath: ownPath(chartPath) }),
    })),
    partNames: new Map([...inFile].map(([path, ofSource]) => [path, ownPath(ofSource)])),
  };
}

/** The chart edits to save, without those for copies that were removed before they were ever saved. */
export function remainingChartEdits({ chartEdits, sheets }: EditJournal): [chartPath: string, edit: ChartEdit][] {
  const gone = new Set(
    [...sheets.removed.keys()].flatMap((id) =>
      (sheets.added.get(id)?.visuals ?? []).flatMap(({ chartPath }) => chartPath ?? []),
    ),
  );
  return [...chartEdits].filter(([path]) => !gone.has(path));
}
