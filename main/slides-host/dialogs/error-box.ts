import type { DesktopWindow } from "@quorvel/desktop";
import { ended, errorCode, errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import type { SlidesHost } from "../state/host.ts";

const MAX_LOGGED_STACK = 4000;

/** What people can do something about is told in their own words. */
const EXPLAINED: Readonly<Record<string, string>> = {
  EXTERNAL_MODIFICATION: "文件已被其他程序修改、移动或删除。你的更改仍在编辑器中，可另存为新文件。",
};

/** Ends when the user has closed the box. It never fails: where no box can be shown, the log has the error. */
export async function showError(host: SlidesHost, title: string, error: unknown, owner?: DesktopWindow): Promise<void> {
  const detail = errorMessage(error);
  const stack = error instanceof Error ? error.stack?.slice(0, MAX_LOGGED_STACK) : undefined;
  appendLog(
    `[pptx-dialog] ${JSON.stringify({ title, detail, code: errorCode(error), stack })}`,
    "ERROR",
    "pptx-native",
  );
  const told = EXPLAINED[errorCode(error) ?? ""] ?? detail;
  const box = { type: "error", title, message: title, detail: told, buttons: ["确定"] } as const;
  await ended(host.dialogs.showMessageBox(box, owner));
}
