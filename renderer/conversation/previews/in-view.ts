import { toProjectRelativePath } from "../../../shared/index.ts";
import { slidePageNumber } from "../../previews/index.ts";
import { openThreadId } from "../base/index.ts";
import { getPanel } from "../panel/index.ts";
import { findThread } from "../threads/index.ts";
import { opensInEditor } from "../workbooks/index.ts";

/** Describes the visible file for agents if no editor does: a report, a PDF, a picture, or a page of an HTML deck. */
export function describeFile(): Promise<string> | undefined {
  const threadId = openThreadId() ?? "";
  const { rightPanelMode, previewTabs, activePreviewTabId } = getPanel(threadId);
  const tab = previewTabs.find(({ id }) => id === activePreviewTabId);
  if (rightPanelMode !== "fileBrowser") return undefined;
  if (tab?.type === "attachment") return Promise.resolve(`the attached file ${tab.title}`);
  if (tab?.type !== "local" || opensInEditor(tab.path)) return undefined;
  const file = toProjectRelativePath(tab.path, findThread(threadId)?.projectPath) ?? tab.path;
  const page = slidePageNumber(tab.path);
  return Promise.resolve(
    page ? `page ${page} of a deck that is written as HTML, the file ${file}` : `the file ${file}`,
  );
}
