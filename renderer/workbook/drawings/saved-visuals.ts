/** After a save the file has the session's visuals too, and calls each by its place. The view keeps the ids that it has. */
import { groupBy } from "../../../shared/index.ts";
import type { VisualObject, WorkbookFile } from "../../../shared/workbook/index.ts";
import { type EditJournal, removedVisuals } from "../journal/index.ts";
import { type LazyWorkbook, storedVisuals } from "../view/index.ts";
import { idInFile, keepPictures } from "./picture-reads.ts";

/** What was added in this session, as it was added: the file tells less of it. By the view's ids. */
const madeHere = new WeakMap<LazyWorkbook, Map<string, VisualObject>>();

/** One that this session has put into the file, as it would be added once more. */
export function savedVisual(lazy: LazyWorkbook, { id, anchor, chart }: VisualObject): VisualObject | undefined {
  const saved = madeHere.get(lazy)?.get(id);
  return saved && { ...saved, anchor, ...(chart && { chart }) };
}

/** As it would be added to the file, whether or not that has it by now. Absent for one that the file brought along. */
export function ownVisual(lazy: LazyWorkbook, visual: VisualObject): VisualObject | undefined {
  return lazy.editJournal.visualAdds.find(({ id }) => id === visual.id) ?? savedVisual(lazy, visual);
}

const groupedBySheet = (visuals: readonly VisualObject[]) => groupBy(visuals, ({ sheetId }) => sheetId);

/** `saved` has the view's ids of sheets. Absent when its visuals are not those that were to be written. */
export function keepVisualIds(lazy: LazyWorkbook, written: EditJournal, saved: WorkbookFile): WorkbookFile | undefined {
  const { visualEdits, visualAdds } = written;
  const expected = groupedBySheet([
    ...storedVisuals({ file: lazy.file, editJournal: written }).filter(({ id }) => !visualEdits.get(id)?.remove),
    ...visualAdds,
  ]);
  const taken = new Set([...expected.values()].flatMap((visuals) => visuals.map(({ id }) => id)));
  const { sessionId } = lazy.file;
  const removed = removedVisuals(lazy.editJournal).map(({ id }) => [id, idInFile(sessionId, id)] as const);
  const idsInFile = new Map(removed);
  const named: VisualObject[] = [];
  for (const [sheetId, visuals] of groupedBySheet(saved.visuals)) {
    const known = expected.get(sheetId) ?? [];
    if (visuals.length !== known.length) return undefined;
    for (const [at, visual] of visuals.entries()) {
      const before = known[at];
      if (before && before.kind !== visual.kind) return undefined;
      const id = before?.id ?? (taken.has(visual.id) ? `${visual.id}-${saved.sha256.slice(0, 8)}` : visual.id);
      idsInFile.set(id, visual.id);
      named.push({ ...visual, id });
    }
  }
  // Of a copy of a shape, the file tells more.
  const made = visualAdds.filter(({ copyOf }) => copyOf === undefined);
  const own = new Map([...(madeHere.get(lazy) ?? []), ...made.map((visual) => [visual.id, visual] as const)]);
  madeHere.set(lazy, own);
  const pictures = new Map(visualAdds.flatMap(({ id, mediaDataUrl }) => (mediaDataUrl ? [[id, mediaDataUrl]] : [])));
  keepPictures(sessionId, saved.sessionId, idsInFile, pictures);
  return { ...saved, visuals: named };
}
