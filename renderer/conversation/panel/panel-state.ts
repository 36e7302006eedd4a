/** Stores the state of the panel for each thread, so that a thread comes back as it was left. */
import { z } from "zod";
import { storedState } from "../base/index.ts";
import { onSocketEvent } from "../socket/index.ts";
import { type PreviewTab, previewTab, previewTabsSchema } from "./preview-tabs.ts";

const OPEN_MODES = ["fileBrowser", "pptEditor", "browser", "teamOverview", "outlinePreview"] as const;

const panelSchema = z.object({
  /** Which kind of tab the panel shows. In "status" the panel is closed. */
  rightPanelMode: z.enum(["status", ...OPEN_MODES]).catch("status"),
  lastMode: z.enum(OPEN_MODES).catch("fileBrowser"),
  /** Whether the person has opened the panel. Only then may it cover the conversation in a narrow window. */
  userInitiated: z.boolean().catch(false),
  previewTabs: previewTabsSchema,
  activePreviewTabId: z.string().optional().catch(undefined),
  hasTeamOverview: z.boolean().catch(false),
  /** The id of the reply whose outline is shown. */
  activeOutlinePreview: z.string().optional().catch(undefined),
  /** The contents of the narrow pane between the conversation and the panel. */
  fixedRightPanel: z.enum(["none", "tasks", "files"]).catch("none"),
  taskPanelOrigin: z.enum(["user", "auto"]).catch("auto"),
  fileListScope: z.enum(["artifacts", "workspace"]).catch("artifacts"),
  /** Identifies the last delivery that was opened automatically. */
  autoOpenConsumedKey: z.string().optional().catch(undefined),
});

type PanelState = Readonly<z.infer<typeof panelSchema>>;
type PanelMode = PanelState["rightPanelMode"];

export interface Opening {
  readonly userInitiated?: boolean;
  /** Adds the tab without bringing it to the front. */
  readonly isBehind?: boolean;
}

const UNTOUCHED: PanelState = panelSchema.parse({});

export const usePanels = storedState<Record<string, PanelState>>(
  "quorvel:right-panels",
  z.record(z.string(), panelSchema.catch(UNTOUCHED)),
  {},
);

export function getPanel(threadId: string): PanelState {
  return usePanels.getState()[threadId] ?? UNTOUCHED;
}

export function usePanel<Part>(threadId: string, select: (panel: PanelState) => Part): Part {
  return usePanels((panels) => select(panels[threadId] ?? UNTOUCHED));
}

/** Removes the panels of threads that were deleted for good, so that no names and paths of their files are left. */
export function followPanels(): () => void {
  return onSocketEvent("thread_purged", ({ threadId }) => {
    const { [threadId]: _, ...others } = usePanels.getState();
    usePanels.setState(others, true);
  });
}

export function changePanel(threadId: string, change: Partial<PanelState>): void {
  usePanels.setState({ [threadId]: { ...getPanel(threadId), ...change } });
}

export function setRightPanelMode(threadId: string, rightPanelMode: PanelMode, opening: Opening = {}): void {
  const before = getPanel(threadId);
  const isKeptOpen = before.rightPanelMode !== "status" && before.userInitiated;
  const lastMode = rightPanelMode === "status" ? before.lastMode : rightPanelMode;
  changePanel(threadId, { rightPanelMode, lastMode, userInitiated: opening.userInitiated || isKeptOpen });
}

/** Shows a tab, and adds it if it isn't open yet. */
export function openPreviewTab(threadId: string, tab: PreviewTab, opening?: Opening): void {
  const { previewTabs } = getPanel(threadId);
  const isOpen = previewTabs.some(({ id }) => id === tab.id);
  if (!isOpen) changePanel(threadId, { previewTabs: [...previewTabs, tab] });
  if (opening?.isBehind) return;
  changePanel(threadId, { activePreviewTabId: tab.id });
  setRightPanelMode(threadId, "fileBrowser", opening);
}

/** Points a tab to another file, which was opened in its editor. An older tab of that file is removed. */
export function renamePreviewTab(threadId: string, isRenamed: (path: string) => boolean, path: string): void {
  const { previewTabs, activePreviewTabId } = getPanel(threadId);
  const renamed = previewTabs.find((tab) => tab.type === "local" && isRenamed(tab.path));
  if (!renamed) return;
  const tab = previewTab({ type: "local", path });
  const others = previewTabs.filter(({ id }) => id !== tab.id || id === renamed.id);
  const isActive = activePreviewTabId === renamed.id || activePreviewTabId === tab.id;
  changePanel(threadId, {
    previewTabs: others.map((other) => (other === renamed ? tab : other)),
    ...(isActive && { activePreviewTabId: tab.id }),
  });
}

export function closePreviewTab(threadId: string, tabId: string): void {
  const previewTabs = getPanel(threadId).previewTabs.filter(({ id }) => id !== tabId);
  changePanel(threadId, { previewTabs });
}
