/**
 * The presentations that are open in each thread. The tabs are kept when the program restarts, and the editors when the
 * page is reloaded.
 */
import { z } from "zod";
import { isAbsolutePath, isSamePath } from "../../../shared/index.ts";
import { storedState } from "../base/index.ts";
import { getPanel, type Opening, setRightPanelMode, usePanel } from "../panel/index.ts";

const tabSchema = z.object({
  path: z.string().min(1),
  surfaceId: z.string().optional(),
  /**
   * Whether the presentation is outside the thread's project, somewhere on the person's disk. If it has no file yet,
   * `path` contains its title.
   */
  isOwn: z.boolean().optional(),
});
export type PptEditorTab = Readonly<z.infer<typeof tabSchema>>;

/** Tells whether the presentation has no file from which it could be opened again. */
export function isNowhere({ isOwn, path }: PptEditorTab): boolean {
  return isOwn === true && !isAbsolutePath(path);
}

/**
 * Removes presentations without a file. After the page was reloaded, they are shown among the person's own documents.
 */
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

/** The tab that is visible in the thread's panel, if it belongs to a presentation. */
export function shownDeckTab(threadId: string): PptEditorTab | undefined {
  const { filePath } = editorOf(threadId);
  return filePath && getPanel(threadId).rightPanelMode === "pptEditor" ? findDeckTab(threadId, filePath) : undefined;
}

/** The path of the presentation that was last visible beside the thread. Its tab may be closed. */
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

/** Tells whether the presentation belongs to the person, and not to a thread's project. */
export function isOwnDeck(surfaceId: string): boolean {
  return tabOf(surfaceId)?.isOwn ?? !threadOfSurface(surfaceId);
}

/** Moves one of the person's own presentations to a thread. */
export function moveDeckToThread(threadId: string, surfaceId: string, path: string): void {
  change(threadId, { tabs: [...editorOf(threadId).tabs, { path, surfaceId, isOwn: true }], filePath: path });
  setRightPanelMode(threadId, "pptEditor", { userInitiated: true });
}

/** Shows a presentation's tab, and adds it if necessary. The file is opened as soon as the thread is visible. */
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

/**
 * Removes a tab. If it has a surface, it is identified by that, since the file may have been renamed by a save during
 * the close.
 */
export function removePptEditorTab(threadId: string, { path, surfaceId }: PptEditorTab): void {
  const isClosed = (tab: PptEditorTab) => (surfaceId ? tab.surfaceId === surfaceId : isSamePath(tab.path, path));
  change(threadId, { tabs: editorOf(threadId).tabs.filter((tab) => !isClosed(tab)) });
}

/**
 * Updates the path in a surface's tab, after the person or an agent has saved to another file or opened one. An older
 * tab of that file is removed. `isOwn` tells whether the file is outside the thread's project.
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

/** Removes the tabs of a thread that was permanently deleted. */
export function forgetDecks(threadId: string): void {
  const { [threadId]: _, ...others } = usePptEditors.getState();
  usePptEditors.setState(others, true);
}
