import type { AddedVisual, EditJournal } from "./edit-journal.ts";
import { changeOf, type JournalChange } from "./journal-change.ts";

type Follow = (visual: AddedVisual) => AddedVisual;

/** To copy is no step of the history, so what was copied since the change goes back with it, too. */
export function followInClipboard({ clipboard }: EditJournal, follow: Follow, followBack: Follow): JournalChange {
  let before: AddedVisual | undefined;
  let after: AddedVisual | undefined;
  return changeOf(
    () => {
      before = clipboard.visual;
      after = before && follow(before);
      clipboard.visual = after;
    },
    () => {
      const now = clipboard.visual;
      clipboard.visual = now === after ? before : now && followBack(now);
    },
  );
}
