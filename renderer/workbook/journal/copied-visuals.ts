/** A copied sheet has charts, pictures and shapes of its own from the start, although the file gets them with the next save. */
import type { VisualObject } from "../../../shared/workbook/index.ts";
import { renameSheets } from "../../../xlsx-runtime/formulas/index.ts";
import type { ChartEdit, EditJournal, SheetId } from "./edit-journal.ts";
import { followedChart, followedVisual } from "./moving/moved-records.ts";

interface NamedSheet {
  readonly id: SheetId;
  readonly name: string;
}

export interface CopiedVisuals {
  /** As the file has them on the source, until that has the copy too. */
  readonly visuals: readonly VisualObject[];
  /** By the paths in the file of its source's drawings and charts, those that its own will have. */
  readonly partNames: ReadonlyMap<string, string>;
}

const MARK = /~[0-9a-f]{8}$/;

/** What a visual of a copied sheet is a copy of. */
export const copiedVisualId = (id: string): string | undefined => (MARK.test(id) ? id.replace(MARK, "") : undefined);

/** What a chart reads from its own sheet, its copy reads from the copy of that. */
const toCopy = (source: NamedSheet, copy: NamedSheet) => (reference: string) =>
  renameSheets(reference, [{ from: source.name, to: copy.name }]);

export const visualOfCopy = (visual: VisualObject, id: string, source: NamedSheet, copy: NamedSheet): VisualObject => ({
  ...followedVisual(visual, toCopy(source, copy)),
  ...{ id, sheetId: copy.id },
});

/** `stored` are those that the source has from its file. */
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
  // A copy of a copy begins as the file's sheet, too.
  const inFile = sheets.added.get(source.id)?.partNames ?? new Map(paths.map((path) => [path, path]));
  return {
    visuals: stored.map(({ drawingPath, chartPath, ...visual }) => ({
      ...visual,
      ...{ id: idOf(visual.id), sheetId: copy.id },
      ...(drawingPath !== undefined && { drawingPath: ownPath(drawingPath) }),
      ...(chartPath !== undefined && { chartPath: ownPath(chartPath) }),
    })),
    partNames: new Map([...inFile].map(([path, ofSource]) => [path, ownPath(ofSource)])),
  };
}

/** Without those of copies that have gone again before any file had them. */
export function remainingChartEdits({ chartEdits, sheets }: EditJournal): [chartPath: string, edit: ChartEdit][] {
  const gone = new Set(
    [...sheets.removed.keys()].flatMap((id) =>
      (sheets.added.get(id)?.visuals ?? []).flatMap(({ chartPath }) => chartPath ?? []),
    ),
  );
  return [...chartEdits].filter(([path]) => !gone.has(path));
}
