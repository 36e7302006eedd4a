import type { DesktopEvent } from "../../../shared/desktop/index.ts";
import { ended, errorMessage } from "../../../shared/index.ts";
import type { SurfaceControlEvent } from "../../../shared/surfaces/index.ts";
import { navigateTo, openThreadId, stopAll, threadPath } from "../base/index.ts";
import { trySending } from "../chat/index.ts";
import { subscribeDesktopMessages } from "../desktop/index.ts";
import { closeFrontTab, getPanel, openPreviewTab, previewTab, renamePreviewTab } from "../panel/index.ts";
import { awaitAskedFile, EDITOR_TEXTS, fileKey, followFiles, followPurges, unaskedOpening } from "../surfaces/index.ts";
import { closeSurface } from "./closing.ts";
import {
  ensureWorkbook,
  forgetWorkbooks,
  placeOfSurface,
  takesThreads,
  useWorkbookSurfaces,
  workbooks,
  workbooksOf,
} from "./editors.ts";
import { t } from "./texts.ts";

const MAX_ERROR_LENGTH = 2000;

/** Sends a request to check a workbook's facts to the thread that owns the workbook. */
async function sendFactCheck({ requestId, threadId, title, surface }: DesktopEvent<"xlsx-factcheck">): Promise<void> {
  await workbooks.refresh();
  const isCurrent = workbooks.residentHandle(surface.surfaceId)?.surfaceEpoch === surface.surfaceEpoch;
  const agentContent = `用户要求核查当前绑定工作簿「${title}」的事实和数据。逐表阅读，按工作表和单元格列出有误、前后矛盾、公式可疑或可能过时的内容，说明依据和建议的改法；无法核实的内容如实标明。不要修改工作簿。`;
  const outcome = isCurrent
    ? await trySending(threadId, { content: t.factCheck(), agentContent, idempotencyKey: requestId })
    : "switched";
  const error = {
    accepted: null,
    refused: EDITOR_TEXTS.refused(),
    unknown: EDITOR_TEXTS.unconfirmed(),
    switched: t.switched(),
  }[outcome];
  await workbooks.control({ kind: "complete-factcheck", requestId, ok: error === null, error });
}

/** Opens a workbook for an agent, in a tab beside the agent's thread. */
async function openForAgent({ requestId, filePath, ...event }: DesktopEvent<"xlsx-open-file">): Promise<void> {
  const threadId = event.threadId ?? openThreadId();
  const answer = { kind: "complete-mcp-open", requestId } as const;
  try {
    if (!threadId) throw new Error("A conversation is required to open its workbook");
    keepNewWorkbook(threadId, filePath);
    openPreviewTab(threadId, previewTab({ type: "local", path: filePath }), await unaskedOpening(threadId));
    await workbooks.control({ ...answer, surface: await ensureWorkbook(threadId, filePath), error: null });
  } catch (error) {
    await workbooks.control({ ...answer, surface: null, error: errorMessage(error).slice(0, MAX_ERROR_LENGTH) });
  }
}

/** Shows a workbook beside its thread. The person has tried to open its file, which an editor shows already. */
function showOpenWorkbook(surfaceId: string): void {
  const place = placeOfSurface(surfaceId);
  if (!place) return;
  const { key, threadId } = place;
  const tab = getPanel(threadId).previewTabs.find((tab) => tab.type === "local" && fileKey(threadId, tab.path) === key);
  if (tab) openPreviewTab(threadId, tab, { userInitiated: true });
  navigateTo(threadPath(threadId));
  awaitAskedFile();
}

function hear(event: SurfaceControlEvent): void {
  if (event.kind === "opened-again") showOpenWorkbook(event.surface.surfaceId);
  if (event.kind === "close-pressed") closeFrontTab();
  void ended(workbooks.refresh());
}

/** Runs while somebody is logged in. The returned function ends that. */
export function followWorkbooks(): () => void {
  const control = workbooks.line();
  if (!control) return () => {};
  void ended(workbooks.refresh());
  return stopAll([
    control.onEvent(hear),
    followFiles(workbooks, renameWorkbookTab),
    followPurges({ client: workbooks, surfacesOf: workbooksOf, close: closeSurface, forget: forgetWorkbooks }),
    subscribeDesktopMessages("xlsx-factcheck", (event) => ended(sendFactCheck(event))),
    subscribeDesktopMessages("xlsx-open-file", (event) => ended(openForAgent(event))),
  ]);
}

/** Points the tab of an editor to the file that is now open in it. */
function renameWorkbookTab(surfaceId: string, path: string): void {
  const place = placeOfSurface(surfaceId);
  if (!place) return;
  const { key, threadId } = place;
  useWorkbookSurfaces.setState({ [key]: undefined, [fileKey(threadId, path)]: surfaceId });
  renamePreviewTab(threadId, (shown) => fileKey(threadId, shown) === key, path);
}

/**
 * Frees the tab of a file whose editor now holds a new workbook, so that the file can be opened again. The new
 * workbook, which has no path yet, gets a tab of its own.
 */
export function keepNewWorkbook(threadId: string, filePath: string): void {
  const surface = workbooks.find(useWorkbookSurfaces.getState()[fileKey(threadId, filePath)]);
  if (!surface || !takesThreads(surface) || surface.path !== undefined) return;
  renameWorkbookTab(surface.surfaceId, `${surface.title} ${surface.surfaceId}.xlsx`);
}
