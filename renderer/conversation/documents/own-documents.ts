/** Documents from the person's own disk, which belong to no thread: new, picked, or opened by the system. */

import { z } from "zod";
import { create } from "zustand";
import { isSamePath } from "../../../shared/index.ts";
import type { SurfaceControlEvent, SurfaceSnapshot } from "../../../shared/surfaces/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { navigateTo, PATHS, stopAll, storedState, usePath } from "../base/index.ts";
import { subscribeDesktopMessages } from "../desktop/index.ts";
import { deckEditors } from "../slides/index.ts";
import { type DocumentEditors, isResident } from "../surfaces/index.ts";
import { workbookEditors } from "../workbooks/index.ts";
import { t } from "./texts.ts";

const EDITORS = [deckEditors, workbookEditors];

type OwnDocuments = Partial<Readonly<Record<DocumentEditors["kind"], readonly string[]>>>;

/** The ids of their surfaces, absent until the page has looked. */
const useOwnDocuments = create<OwnDocuments>(() => ({}));

interface Shown {
  readonly id?: string | undefined;
  /** Whether the page has shown any since its window opened. */
  readonly wasShown: boolean;
}

/**
 * Without an id, the page shows the way to all documents. It is kept over a reload, since whoever was typing into a
 * document goes on with that.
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

/** From elsewhere people come back to the document that they left, and from there to the way to all of them. */
export function goToDocuments(): void {
  if (usePath.getState() === PATHS.slides) showOwnDocument(undefined);
  else navigateTo(PATHS.slides);
}

interface Recovery {
  readonly place: string;
}

/**
 * Where the person was when they wanted a document back from an earlier run. It takes some seconds to open, and who has
 * gone elsewhere meanwhile is left there: what they type would end up in it.
 */
const recoveries = new Map<DocumentEditors["kind"], Recovery>();

const placeNow = () => `${usePath.getState()} ${useShown.getState().id ?? ""}`;

async function followRecovery({ kind, client }: DocumentEditors, isUnderWay: boolean): Promise<void> {
  if (isUnderWay) {
    recoveries.set(kind, { place: placeNow() });
    return;
  }
  const finished = recoveries.get(kind);
  // The page may not have heard of the document yet.
  await client.refresh().catch(() => {});
  if (recoveries.get(kind) === finished) recoveries.delete(kind);
}

function tellOfRecovered({ surfaceId, title }: SurfaceSnapshot): void {
  const run = () => {
    showOwnDocument(surfaceId);
    navigateTo(PATHS.slides);
  };
  toast(t.recovered({ name: title }), { tone: "success", action: { label: t.view(), run } });
}

const isOpen = (surface: SurfaceSnapshot) => isResident(surface) && surface.lifecycle !== "opening-access";

/** Its editor has died, and can't go on where it was. */
export const hasDied = ({ lifecycle }: SurfaceSnapshot) => lifecycle === "failed-terminal";

/** It was closed to free memory, or has died, and nobody has opened its file since. The tab stays. */
function isAsleep(surface: SurfaceSnapshot, surfaces: readonly SurfaceSnapshot[]): boolean {
  const { reclaimed, path } = surface;
  if (path === undefined) return hasDied(surface);
  const isOpenAgain = surfaces.some((other) => isOpen(other) && isSamePath(other.path ?? "", path));
  return (reclaimed === true || hasDied(surface)) && !isOpenAgain;
}

/**
 * The page learns of such a document only from the snapshot: a surface that no thread has asked for. A new one is shown
 * at once. While a thread's file is being opened, its surface can't be told from one.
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
    tellOfRecovered(added);
    return;
  }
  const wasReloaded = !before && useShown.getState().wasShown;
  if (!wasReloaded) showOwnDocument(added.surfaceId);
  // After a reload they are new only to the page.
  const isElsewhere = !before && usePath.getState() !== PATHS.home;
  if (!isElsewhere && usePath.getState() !== PATHS.slides) navigateTo(PATHS.slides);
}

/** The person has chosen a file that an editor shows already. */
function showAgain({ threadOf, isOpening }: DocumentEditors, event: SurfaceControlEvent): void {
  if (event.kind !== "opened-again" || isOpening() || threadOf(event.surface.surfaceId)) return;
  showOwnDocument(event.surface.surfaceId);
  navigateTo(PATHS.slides);
}

/** Of one that was closed already or has died, only the tab goes. */
export async function closeOwnDocument({ kind, close }: DocumentEditors, surface: SurfaceSnapshot): Promise<void> {
  const { surfaceId, reclaimed } = surface;
  if (reclaimed || hasDied(surface))
    useOwnDocuments.setState((own) => ({ [kind]: own[kind]?.filter((id) => id !== surfaceId) ?? [] }));
  else await close(surfaceId);
}

/** The ids of surfaces with changes that nobody has saved. */
const unsaved = new Set<string>();

/** To make room, such a document is saved unasked, which its person may not have wanted. */
function tellOfSaving(surfaces: readonly SurfaceSnapshot[]): void {
  for (const { surfaceId, title, dirty, lifecycle, reclaimed } of surfaces) {
    if (reclaimed && unsaved.has(surfaceId)) toast(t.savedUnasked({ name: title }));
    if (lifecycle === "flushing-close") continue;
    if (dirty && !reclaimed) unsaved.add(surfaceId);
    else unsaved.delete(surfaceId);
  }
}

/** For as long as somebody is logged in. Answers how to stop. */
export function followOwnDocuments(): () => void {
  return stopAll([
    subscribeDesktopMessages("document-recovery", ({ kind, isUnderWay }) => {
      for (const editors of EDITORS) if (editors.kind === kind) void followRecovery(editors, isUnderWay);
    }),
    ...EDITORS.flatMap((editors) => [
      editors.client.line()?.onEvent((event) => showAgain(editors, event)) ?? (() => {}),
      editors.client.useHost.subscribe((host) => {
        adopt(editors);
        tellOfSaving(host?.surfaces ?? []);
      }),
      editors.onOpenings(() => adopt(editors)),
    ]),
  ]);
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
