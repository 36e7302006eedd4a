/** Tells people about outcomes: quietly in the status line, and about failures in a toast as well. */
import { errorCode, errorMessage } from "../../../shared/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { editor } from "./store.ts";

const t = defineMessages({
  failed: ["操作未能完成：{error}", "That did not work: {error}"],
  busy: ["文稿正在被处理，请稍后再试。", "The presentation is busy. Try again in a moment."],
  heldStep: [
    "AI 在你之后又改了这份文稿。等它完成后再撤销或重做，以免动到它的改动。",
    "The AI has edited the presentation since. Undo or redo when it has finished, or its changes would go too.",
  ],
  stale: ["文稿刚刚有了改动，请再试一次。", "The presentation has just changed. Please try again."],
  slideGone: ["这一页已被删除，刚才的操作没有生效。", "This slide has been deleted, so that had no effect."],
  inUse: [
    "这个文件已经打开。请先关闭它，或换一个文件名。",
    "This file is open already. Close it first, or choose another name.",
  ],
  missing: ["找不到这个文件，它可能已被移动或删除。", "This file cannot be found. It may have been moved or deleted."],
  diskFull: [
    "磁盘剩余空间太少，放不下这么大的内容。请先腾出一些空间。",
    "There is too little room left on the disk for something so large. Free some space first.",
  ],
  fileRefused: [
    "无法插入此文件：它可能已损坏、内容与扩展名不符，或超过了大小限制（图片最大 64 MB、2400 万像素，视频 512 MB，音频 256 MB）。",
    "This file cannot be inserted. It is damaged, not what its extension says, or too large (pictures: 64 MB, 24 megapixels; videos: 512 MB; sounds: 256 MB).",
  ],
});

const EXPLAINED: Readonly<Record<string, () => string>> = {
  DOCUMENT_BUSY: t.busy,
  STEP_HELD_BY_RUN: t.heldStep,
  STALE_REVISION: t.stale,
  REVISION_CONFLICT: t.stale,
  SLIDE_NOT_FOUND: t.slideGone,
  INSERT_FILE_REFUSED: t.fileRefused,
  RESOURCE_STREAM_DISK_RESERVATION_FAILED: t.diskFull,
  DOCUMENT_OWNED_BY_OTHER_PROCESS: t.inUse,
  ENOENT: t.missing,
};

const STATUS_MS = 12_000;
let fading: ReturnType<typeof setTimeout> | undefined;

export function setStatus(status: string): void {
  editor.setState({ status });
  clearTimeout(fading);
  fading = setTimeout(() => editor.getState().status === status && editor.setState({ status: "" }), STATUS_MS);
}

/** Reports a failure, which is what was thrown, or a finished sentence. */
export function reportFailure(failure: unknown): void {
  const text =
    typeof failure === "string"
      ? failure
      : (EXPLAINED[errorCode(failure) ?? errorMessage(failure)]?.() ?? t.failed({ error: errorMessage(failure) }));
  setStatus(text);
  toast(text, { tone: "error" });
}

/** Tells why a key has no effect just now. */
export function showReason(reason: string): void {
  setStatus(reason);
  toast(reason);
}
