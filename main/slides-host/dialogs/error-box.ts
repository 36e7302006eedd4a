import type { DesktopWindow } from "@quorvel/desktop";
import { ended, errorCode, errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import type { SlidesHost } from "../state/host.ts";

const MAX_LOGGED_STACK = 4000;

/** Ends when the user has closed the box. It never fails: where no box can be shown, the log has the error. */
export async function showError(host: SlidesHost, title: string, error: unknown, owner?: DesktopWindow): Promise<void> {
  const detail = errorMessage(error);
  const stack = error instanceof Error ? error.stack?.slice(0, MAX_LOGGED_STACK) : undefined;
  appendLog(
    `[pptx-dialog] ${JSON.stringify({ title, detail, code: errorCode(error), stack })}`,
    "ERROR",
    "pptx-native",
  );
  await ended(host.dialogs.showMessageBox({ type: "error", title, message: title, detail, buttons: ["确定"] }, owner));
}
