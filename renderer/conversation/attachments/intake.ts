/**
 * Accepts files from the picker, by drag and drop, and from the clipboard. Files that aren't accepted are named with
 * the reason.
 */
import { ATTACHMENTS_MAX_COUNT, UPLOAD_MAX_BYTES } from "../../../shared/conversation/index.ts";
import { formatFileSize } from "../../../shared/index.ts";
import { classifyComposerFiles } from "./accepted-files.ts";
import { addAttachments, showAttachmentError } from "./draft.ts";
import { pastedImageName, renamed } from "./merging.ts";
import { t } from "./texts.ts";

const REFUSALS = [
  "rejectedFolder",
  "rejectedMedia",
  "rejectedExecutable",
  "rejectedFormat",
  "rejectedOversize",
] as const;

export const LIMITS = { limit: ATTACHMENTS_MAX_COUNT, size: formatFileSize(UPLOAD_MAX_BYTES) };

export function attachFiles(draftId: string, files: readonly File[], folders: readonly File[] = []): void {
  const sorted = { ...classifyComposerFiles(files), rejectedFolder: folders };
  const dropped = addAttachments(draftId, sorted.accepted);
  const reasons = REFUSALS.filter((refusal) => sorted[refusal].length > 0).map((refusal) =>
    t[refusal]({ ...LIMITS, names: sorted[refusal].map(({ name }) => name).join("、") }),
  );
  if (dropped > 0) reasons.push(t.tooMany({ ...LIMITS, n: dropped }));
  showAttachmentError(draftId, reasons.join("\n"));
}

export function attachTransferred(draftId: string, { items }: DataTransfer, nameOf = (file: File) => file.name): void {
  const files: File[] = [];
  const folders: File[] = [];
  for (const item of items) {
    const file = item.getAsFile();
    if (file) (item.webkitGetAsEntry()?.isDirectory ? folders : files).push(renamed(file, nameOf(file)));
  }
  attachFiles(draftId, files, folders);
}

/** Browsers use this name for every picture that the clipboard holds as pixels. */
const isClipboardPicture = ({ name }: File) => /^image\.\w+$/.test(name);

/**
 * Attaches files from the clipboard. A picture that comes with a text is left out: office programs add it to the text
 * that was copied.
 */
export function attachPasted(draftId: string, event: Pick<ClipboardEvent, "clipboardData" | "preventDefault">): void {
  const data = event.clipboardData;
  if (!data?.files.length || (data.getData("text/plain") && [...data.files].every(isClipboardPicture))) return;
  event.preventDefault();
  attachTransferred(draftId, data, (file) => (isClipboardPicture(file) ? pastedImageName(file) : file.name));
}
