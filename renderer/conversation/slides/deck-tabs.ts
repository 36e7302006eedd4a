/**
 * The presentations that are open in each thread. The tabs survive a restart of the program, and their editors a reload
 * of the page.
 */
import { z } from "zod";
import { isAbsolutePath, isSamePath } from "../../../shared/index.ts";
import { storedState } from "../base/index.ts";
import { getPanel, type Opening, setRightPanelMode, usePanel } from "../panel/index.ts";

const tabSchema = z.object({
  path: z.string().min(1),
  surfaceId: z.string().optional(),
  /**
   * The presentation lies on the person's disk, outside the thread's project. While it has no file yet, `path` holds
   * its title.
   */
  isOwn: z.boolean().optional(),
});
export type PptEditorTab = Readonly<z.infer<typeof tabSchema>>;

/** Whether the presentation has no file, from which it could be opened again. */
export function isNowhere({ isOwn, path }: PptEditorTab): boolean {
  return isOwn === true && !isAbsolutePath(path);
}

/** Drops presentations without a file. After a reload of the page, these are shown among the person's own documents. */
const tabsSchema = z.array(tabSchema).transform((tabs) => tabs.filter((tab) => !isNowhere(tab)));
const editorSchema = z.object({ tabs: tabsSchema.readonly(), filePath: z.string().optional() });

export type PptEditorState = Readonly<z.infer<typeof editorSchema>>;

export const NO_DECKS: PptEditorState = { tabs: [] };

export const usePptEditors = storedState<Record<string, PptEditorState>>(
  "quorvel:ppt-editors",
  z.record(z.string(), editorSchema.catch(NO_DECKS)),
  {},
);

const editorOf = (threadId: string) => usePptEditors.getState()[threadId] ?? NO_DECKS;

function change(threadId: string, changes: Partial<PptEditorState>): void {
  usePptEditors.setState({ [threadId]: { ...editorOf(threadId), ...changes } });
}

export function findDeckTab(threadId: string, path: string): PptEditorTab | undefined {
  return editorOf(threadId).tabs.find((tab) => isSamePath(tab.path, path));
}

/** The tab that the thread's panel shows, when it shows a presentation. */
export function shownDeckTab(threadId: string): PptEditorTab | undefined {
  const { filePath } = editorOf(threadId);
  return filePath && getPanel(threadId).rightPanelMode === "pptEditor" ? findDeckTab(threadId, filePath) : undefined;
}

/** The presentation that was shown last beside the thread. Its tab may have been closed since. */
export function lastDeckPath(threadId: string): string | undefined {
  return editorOf(threadId).filePath;
}

export function useShownDeckPath(threadId: string): string | undefined {
  const isShown = usePanel(threadId, (panel) => panel.rightPanelMode === "pptEditor");
  return usePptEditors((editors) => (isShown ? editors[threadId]?.filePath : undefined));
}

export function threadOfSurface(surfaceId: string): string | undefined {
  const editors = Object.entries(usePptEditors.getState());
  return editors.find(([, { tabs }]) => tabs.some((tab) => tab.surfaceId === surfaceId))?.[0];
}

function tabOf(surfaceId: string): PptEditorTab | undefined {
  const tabs = Object.values(usePptEditors.getState()).flatMap((editor) => editor.tabs);
  return tabs.find((tab) => tab.surfaceId === surfaceId);
}

export function deckPathOf(surfaceId: string): string | undefined {
  return tabOf(surfaceId)?.path;
}

/** Whether the presentation lies on the person's disk, and not in a thread's project. */
export function isOwnDeck(surfaceId: string): boolean {
  return tabOf(surfaceId)?.isOwn ?? !threadOfSurface(surfaceId);
}

/** Moves one of the person's own presentations beside a thread. */
export function takeDeckIn(threadId: string, surfaceId: string, path: string): void {
  change(threadId, { tabs: [...editorOf(threadId).tabs, { path, surfaceId, isOwn: true }], filePath: path });
  setRightPanelMode(threadId, "pptEditor", { userInitiated: true });
}

/** Shows a presentation's tab, and adds it if necessary. The file is opened as soon as the thread is on screen. */
export function showDeckTab(threadId: string, path: string, opening?: Opening, isOwn = false): void {
  const { tabs } = editorOf(threadId);
  const known = findDeckTab(threadId, path);
  if (!known) change(threadId, { tabs: [...tabs, { path, ...(isOwn && { isOwn }) }] });
  if (opening?.isBehind) return;
  change(threadId, { filePath: known?.path ?? path });
  setRightPanelMode(threadId, "pptEditor", opening);
}

export function bindDeckTab(threadId: string, path: string, surfaceId: string): void {
  const { tabs } = editorOf(threadId);
  const tab = findDeckTab(threadId, path);
  change(threadId, {
    tabs: tab ? tabs.with(tabs.indexOf(tab), { ...tab, surfaceId }) : [...tabs, { path, surfaceId }],
  });
}

/** Finds the tab by its surface if it has one, since saving during the close may have renamed the file. */
export function removePptEditorTab(threadId: string, { path, surfaceId }: PptEditorTab): void {
  const isClosed = (tab: PptEditorTab) => (surfaceId ? tab.surfaceId === surfaceId : isSamePath(tab.path, path));
  change(threadId, { tabs: editorOf(threadId).tabs.filter((tab) => !isClosed(tab)) });
}

/**
 * Points the tab of a surface to the file that is now open in it, after the person or an agent has saved to or opened
 * another file. An older tab of that file is removed. `isOwn` says whether the file is outside the thread's project.
 */
export function renameDeckTab(threadId: string, surfaceId: string, path: string, isOwn = false): void {
  const { tabs, filePath } = editorOf(threadId);
  const renamed = tabs.find((tab) => tab.surfaceId === surfaceId);
  if (!renamed || isSamePath(renamed.path, path)) return;
  const wasShown = filePath === renamed.path || isSamePath(filePath ?? "", path);
  change(threadId, {
    tabs: tabs.flatMap((tab) =>
      tab === renamed ? { path, surfaceId, ...(isOwn && { isOwn }) } : isSamePath(tab.path, path) ? [] : tab,
    ),
    filePath: wasShown ? path : filePath,
  });
}

export const decksOf = (threadId: string) => editorOf(threadId).tabs.flatMap(({ surfaceId }) => surfaceId ?? []);

/** Removes all paths of a thread that was deleted for good. */
export function forgetDecks(threadId: string): void {
  const { [threadId]: _, ...others } = usePptEditors.getState();
  usePptEditors.setState(others, true);
}
