/**
 * Documents that belong to no thread: new ones, and files from the person's disk that they or the system have opened.
 */
import { z } from "zod";
import { create } from "zustand";
import type { DesktopPayload } from "../../../shared/desktop/index.ts";
import { isSamePath } from "../../../shared/index.ts";
import type { SurfaceControlEvent, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { navigateTo, PATHS, stopAll, storedState, usePath } from "../base/index.ts";
import { invokeDesktopChannel, subscribeDesktopMessages } from "../desktop/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { deckEditors } from "../slides/index.ts";
import { type DocumentEditors, isResident } from "../surfaces/index.ts";
import { workbookEditors } from "../workbooks/index.ts";
import { t } from "./texts.ts";

const EDITORS = [deckEditors, workbookEditors];

type OwnDocuments = Partial<Readonly<Record<DocumentEditors["kind"], readonly string[]>>>;

/** The ids of these documents' surfaces, by kind. Absent until the first snapshot. */
const useOwnDocuments = create<OwnDocuments>(() => ({}));

interface Shown {
  readonly id?: string | undefined;
  /** Whether the page has shown any document since its window opened. */
  readonly wasShown: boolean;
}

/**
 * The document that is shown. Without an id, the page shows the overview of all documents. This survives a reload, so
 * that people can go on typing.
 */
const useShown = storedState<Shown>(
  "quorvel:shown-document",
  z.object({ id: z.string().optional(), wasShown: z.boolean() }),
  { wasShown: false },
  "sessionStorage",
);

/** Whether documents open in this window at all. */
export function editsDocuments(): boolean {
  return EDITORS.some(({ client }) => client.line() !== undefined);
}

export function showOwnDocument(id: string | undefined): void {
  useShown.setState({ id, wasShown: true });
}

/** Leads to the document that was shown last, and from there to the overview of all documents. */
export function goToDocuments(): void {
  if (usePath.getState() === PATHS.ownDocuments) showOwnDocument(undefined);
  else navigateTo(PATHS.ownDocuments);
}

interface Recovery {
  readonly place: string;
}

/**
 * Where the person was when they asked for a document to be recovered from an earlier run, by the document's kind.
 * Opening it takes some seconds. If they are elsewhere by then, the document isn't brought to the front, or their
 * typing would end up in it.
 */
const recoveries = new Map<DocumentEditors["kind"], Recovery>();

const placeNow = () => `${usePath.getState()} ${useShown.getState().id ?? ""}`;

async function followRecovery({ kind, client }: DocumentEditors, isUnderWay: boolean): Promise<void> {
  if (isUnderWay) {
    recoveries.set(kind, { place: placeNow() });
    return;
  }
  const finished = recoveries.get(kind);
  // The latest snapshot may not contain the recovered document yet.
  await client.refresh().catch(() => {});
  if (recoveries.get(kind) === finished) recoveries.delete(kind);
}

/** Opens a recent file in an editor. If that fails, the person is told why. */
export async function openRecent(named: DesktopPayload<"documents.openRecent">): Promise<void> {
  try {
    if (!(await invokeDesktopChannel("documents.openRecent", named))) toast(t.gone(), { tone: "warning" });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.notOpened() });
  }
}

/** Recovers a file whose thread was deleted for good. It has become one of the person's own. */
export async function recoverWithoutThread(path: string): Promise<void> {
  const editors = /\.pptx$/i.test(path) ? deckEditors : workbookEditors;
  await followRecovery(editors, true);
  await openRecent({ path });
  await followRecovery(editors, false);
}

function announceRecovered({ surfaceId, title }: SurfaceSnapshot): void {
  const run = () => {
    showOwnDocument(surfaceId);
    navigateTo(PATHS.ownDocuments);
  };
  toast(t.recovered({ name: title }), { tone: "success", action: { label: t.view(), run } });
}

const isOpen = (surface: SurfaceSnapshot) => isResident(surface) && surface.lifecycle !== "opening-access";

/** Whether the editor has crashed for good. */
export const hasDied = ({ lifecycle }: SurfaceSnapshot) => lifecycle === "failed-terminal";

/**
 * Whether a document has no editor any more, but keeps its tab: the editor was closed to free memory or has crashed,
 * and the file hasn't been opened again since.
 */
function isAsleep(surface: SurfaceSnapshot, surfaces: readonly SurfaceSnapshot[]): boolean {
  const { reclaimed, path } = surface;
  if (path === undefined) return hasDied(surface);
  const isOpenAgain = surfaces.some((other) => isOpen(other) && isSamePath(other.path ?? "", path));
  return (reclaimed === true || hasDied(surface)) && !isOpenAgain;
}

/**
 * Updates the list of documents from the latest snapshot, and shows a new one at once. A document of the person's own
 * is known by having a surface that belongs to no thread. While a thread's file is being opened the two look alike, so
 * the update waits.
 */
function adopt({ kind, client, isOpening, threadOf }: DocumentEditors): void {
  const host = client.useHost.getState();
  if (!host || isOpening()) return;
  const before = useOwnDocuments.getState()[kind];
  const isOwn = (surface: SurfaceSnapshot) =>
    isOpen(surface)
      ? !threadOf(surface.surfaceId)
      : before?.includes(surface.surfaceId) && isAsleep(surface, host.surfaces);
  const own = host.surfaces.filter(isOwn);
  const added = own.findLast(({ surfaceId }) => !before?.includes(surfaceId));
  useOwnDocuments.setState({ [kind]: own.map(({ surfaceId }) => surfaceId) });
  if (!added) return;
  const recovery = recoveries.get(kind);
  recoveries.delete(kind);
  if (recovery && recovery.place !== placeNow()) {
    announceRecovered(added);
    return;
  }
  const wasReloaded = !before && useShown.getState().wasShown;
  if (!wasReloaded) showOwnDocument(added.surfaceId);
  // Right after a reload all documents are new to the page, but not to the person.
  const isElsewhere = !before && usePath.getState() !== PATHS.home;
  if (!isElsewhere && usePath.getState() !== PATHS.ownDocuments) navigateTo(PATHS.ownDocuments);
}

/** Shows a document whose file the person has tried to open again. */
function showAgain({ threadOf, isOpening }: DocumentEditors, event: SurfaceControlEvent): void {
  if (event.kind !== "opened-again" || isOpening() || threadOf(event.surface.surfaceId)) return;
  showOwnDocument(event.surface.surfaceId);
  navigateTo(PATHS.ownDocuments);
}

/** Closes a document. If it has no editor any more, only its tab is removed. */
export async function closeOwnDocument({ kind, close }: DocumentEditors, surface: SurfaceSnapshot): Promise<void> {
  const { surfaceId, reclaimed } = surface;
  if (reclaimed || hasDied(surface))
    useOwnDocuments.setState((own) => ({ [kind]: own[kind]?.filter((id) => id !== surfaceId) ?? [] }));
  else await close(surfaceId);
}

/** The ids of surfaces with changes that nobody has saved. */
const unsaved = new Set<string>();

/** Tells the person when a document was closed to free memory: it was saved then, which they may not have wanted. */
function announceSaved(surfaces: readonly SurfaceSnapshot[]): void {
  for (const { surfaceId, title, dirty, lifecycle, reclaimed } of surfaces) {
    if (reclaimed && unsaved.has(surfaceId)) toast(t.savedUnasked({ name: title }));
    if (lifecycle === "flushing-close") continue;
    if (dirty && !reclaimed) unsaved.add(surfaceId);
    else unsaved.delete(surfaceId);
  }
}

/** Runs while somebody is logged in. The returned function ends that. */
export function followOwnDocuments(): () => void {
  return stopAll([
    subscribeDesktopMessages("document-recovery", ({ kind, isUnderWay }) => {
      for (const editors of EDITORS) if (editors.kind === kind) void followRecovery(editors, isUnderWay);
    }),
    ...EDITORS.flatMap((editors) => [
      editors.client.line()?.onEvent((event) => showAgain(editors, event)) ?? (() => {}),
      editors.client.useHost.subscribe((host) => {
        adopt(editors);
        announceSaved(host?.surfaces ?? []);
      }),
      editors.onOpenings(() => adopt(editors)),
    ]),
  ]);
}

interface OpenDocument {
  readonly editors: DocumentEditors;
  readonly surface: SurfaceSnapshot;
}

/** The open documents, and the id of the one to show. When that one is gone, the page shows its neighbour instead. */
export function useOpenDocuments(): {
  readonly documents: readonly OpenDocument[];
  readonly shownId: string | undefined;
} {
  const own = useOwnDocuments();
  const { id: shownId } = useShown();
  const hosts = { pptx: deckEditors.client.useHost(), xlsx: workbookEditors.client.useHost() };
  const documents = EDITORS.flatMap((editors) =>
    (hosts[editors.kind]?.surfaces ?? [])
      .filter((surface) => own[editors.kind]?.includes(surface.surfaceId))
      .filter((surface) => isResident(surface) || surface.reclaimed || hasDied(surface))
      .map((surface) => ({ editors, surface })),
  );
  return { documents, shownId };
}
