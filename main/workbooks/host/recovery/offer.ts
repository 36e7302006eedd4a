/** Offers unsaved workbooks of an earlier run as soon as the program has started. */
import type { DesktopWindow } from "@quorvel/desktop";
import { ended, errorMessage } from "../../../../shared/index.ts";
import type { UnsavedSheets } from "../../../../xlsx-runtime/host/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import { logHost } from "../state/log.ts";

type Decision = "restore" | "discard" | "later";

const DETAILS = {
  inPlace: "恢复后会打开该工作簿，其中的更改仍待保存；在你保存之前，原文件不会被改动。",
  outrun: "文件此后又被更改过。恢复后会打开当时未保存的内容，保存时会先询问是否覆盖文件。",
  lost: "原文件已被移动或删除。恢复后会作为新工作簿打开，保存时可选择位置。",
  neverSaved: "它从未保存过。恢复后会作为新工作簿打开，保存时可选择位置。",
};

/** Opens a workbook where this program shows them. Without a path, it opens a new one. */
type OpenWorkbook = (path: string | undefined) => Promise<void>;

/**
 * Offers the unsaved work. Each way of starting the program calls this once, when its first windows are open. Never
 * fails.
 */
export async function offerRecoveredWork(host: WorkbookHost, open: OpenWorkbook): Promise<void> {
  await host.sheets
    .reviewUnsavedSheets({
      // A person who quits meanwhile is asked at the next start.
      decide: async (work, signal) => (host.quitPaused ? "later" : decide(host, work, signal)),
      open: (path) => open(path).catch((error) => reportUnopened(host, error)),
    })
    .catch((error) => logHost(`recovery copies could not be looked through: ${error}`, "ERROR"));
}

function frontWindow({ shellWindows, hosted }: WorkbookHost): DesktopWindow | undefined {
  const windows = [...shellWindows.values(), ...[...hosted.values()].map(({ window }) => window)];
  const open = windows.filter((window) => !window.isDestroyed);
  return open.find(({ page }) => page.isFocused) ?? open.at(-1);
}

function detailOf({ path, hadFile, isOutrun }: UnsavedSheets): string {
  if (path === undefined) return hadFile ? DETAILS.lost : DETAILS.neverSaved;
  return isOutrun ? DETAILS.outrun : DETAILS.inPlace;
}

async function decide(host: WorkbookHost, work: UnsavedSheets, signal: AbortSignal): Promise<Decision> {
  const { button } = await host.options.app.dialogs.showMessageBox(
    {
      type: "warning",
      title: "恢复未保存的更改",
      message: `上次运行结束时，“${work.name}”有更改尚未保存。`,
      detail: detailOf(work),
      buttons: ["恢复", "放弃", "稍后"],
      cancelButton: 2,
      signal,
    },
    frontWindow(host),
  );
  return (["restore", "discard"] as const)[button] ?? "later";
}

/** Reports that a workbook couldn't be opened. Its unsaved work is kept for the next view that opens it. */
async function reportUnopened(host: WorkbookHost, error: unknown): Promise<void> {
  const message = errorMessage(error);
  logHost(`recovered work could not be shown: ${message}`, "ERROR");
  const box = { type: "error", title: "无法恢复未保存的更改", message, buttons: ["确定"] } as const;
  await ended(host.options.app.dialogs.showMessageBox(box, frontWindow(host)));
}
