import type { DesktopWindow } from "@quorvel/desktop";
import { writeFailureCode } from "../../../../machine/index.ts";
import { ended, errorCode, errorMessage } from "../../../../shared/index.ts";
import { appendLog } from "../../../base/index.ts";
import type { SlidesHost } from "../state/host.ts";

const MAX_LOGGED_STACK = 4000;

/** The explanations for errors that people can do something about. */
const EXPLAINED: Readonly<Record<string, string>> = {
  EXTERNAL_MODIFICATION: "文件已被其他程序修改、移动或删除。你的更改仍在编辑器中，可另存为新文件。",
  NO_SPACE: "磁盘空间不足，文件没有写入。你的更改仍在编辑器中：请腾出空间后重试，或另存到别的磁盘。",
  PERMISSION_DENIED:
    "文件没有写入，你的更改仍在编辑器中。它可能正在 PowerPoint 等程序中打开，或者没有写入权限：请关闭后重试，或另存为新文件。",
  PATH_UNAVAILABLE: "文件所在的位置已不可用，文件没有写入。你的更改仍在编辑器中，可另存到别的位置。",
  PERSISTENCE_FAILED: "文件没有写入，你的更改仍在编辑器中。请重试，或换一个位置保存。",
  DOCUMENT_OWNED_BY_OTHER_PROCESS: "这个文件已经打开。请先关闭它，或换一个文件名。",
  EEXIST: "已有同名文件，它不会被替换。请换一个文件名。",
};

export function explain(error: unknown): string {
  return EXPLAINED[writeFailureCode(error) ?? ""] ?? errorMessage(error);
}

/**
 * Shows an error. Resolves when the person has closed the box. Never fails: if no box can be shown, the error is only
 * logged.
 */
export async function showError(host: SlidesHost, title: string, error: unknown, owner?: DesktopWindow): Promise<void> {
  const detail = errorMessage(error);
  const stack = error instanceof Error ? error.stack?.slice(0, MAX_LOGGED_STACK) : undefined;
  appendLog(
    `[pptx-dialog] ${JSON.stringify({ title, detail, code: errorCode(error), stack, hostedSurfaces: host.hosted.size })}`,
    "ERROR",
    "pptx-native",
  );
  const box = { type: "error", title, message: title, detail: explain(error), buttons: ["确定"] } as const;
  await ended(host.dialogs.showMessageBox(box, owner));
}
