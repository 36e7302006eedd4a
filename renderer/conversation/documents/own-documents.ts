/** Documents from the person's own disk, which belong to no thread: new, picked, or opened by the system. */

import { create } from "zustand";
import type { SurfaceControlEvent, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { navigateTo, PATHS, stopAll, usePath } from "../base/index.ts";
import { deckEditors } from "../slides/index.ts";
import { type DocumentEditors, isResident } from "../surfaces/index.ts";
import { workbookEditors } from "../workbooks/index.ts";

const EDITORS = [deckEditors, workbookEditors];

interface OwnDocuments extends Partial<Readonly<Record<DocumentEditors["kind"], readonly string[]>>> {
  /** Without one, the page shows the way to all documents. */
  readonly shownId?: string | undefined;
}

/** The ids of their surfaces, absent until the page has looked. */
const useOwnDocuments = create<OwnDocuments>(() => ({}));

/** Whether documents open in this window at all. */
export function editsDocuments(): boolean {
  return EDITORS.some(({ client }) => client.line() !== undefined);
}

export function showOwnDocument(shownId: string | undefined): void {
  useOwnDocuments.setState({ shownId });
}

/**
 * The page learns of such a document only from the snapshot: a surface that no thread has asked for. A new one is shown
 * at once. While a thread's file is being opened, its surface can't be told from one.
 */
function adopt({ kind, client, isOpening, threadOf }: DocumentEditors): void {
  const host = client.useHost.getState();
  if (!host || isOpening()) return;
  const ids = host.surfaces
    .filter((surface) => isResident(surface) && surface.lifecycle !== "opening-access")
    .map(({ surfaceId }) => surfaceId)
    .filter((id) => !threadOf(id));
  const before = useOwnDocuments.getState()[kind];
  const added = ids.findLast((id) => !before?.includes(id));
  useOwnDocuments.setState({ [kind]: ids, ...(added && { shownId: added }) });
  // After a reload they are new only to the page.
  const isElsewhere = !before && usePath.getState() !== PATHS.home;
  if (added && !isElsewhere && usePath.getState() !== PATHS.slides) navigateTo(PATHS.slides);
}

/** The person has chosen a file that an editor shows already. */
function showAgain({ threadOf, isOpening }: DocumentEditors, event: SurfaceControlEvent): void {
  if (event.kind !== "opened-again" || isOpening() || threadOf(event.surface.surfaceId)) return;
  showOwnDocument(event.surface.surfaceId);
  navigateTo(PATHS.slides);
}

/** For as long as somebody is logged in. Answers how to stop. */
export function followOwnDocuments(): () => void {
  return stopAll(
    EDITORS.flatMap((editors) => [
      editors.client.line()?.onEvent((event) => showAgain(editors, event)) ?? (() => {}),
      editors.client.useHost.subscribe(() => adopt(editors)),
      editors.onOpenings(() => adopt(editors)),
    ]),
  );
}

interface OpenDocument {
  readonly editors: DocumentEditors;
  readonly surface: SurfaceSnapshot;
}

/** The one that is shown may have gone: its neighbour then takes its place. */
export function useOpenDocuments(): {
  readonly documents: readonly OpenDocument[];
  readonly shownId: string | undefined;
} {
  const own = useOwnDocuments();
  const hosts = { pptx: deckEditors.client.useHost(), xlsx: workbookEditors.client.useHost() };
  const documents = EDITORS.flatMap((editors) =>
    (hosts[editors.kind]?.surfaces ?? [])
      .filter((surface) => own[editors.kind]?.includes(surface.surfaceId) && isResident(surface))
      .map((surface) => ({ editors, surface })),
  );
  return { documents, shownId: own.shownId };
}
