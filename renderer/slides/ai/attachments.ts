/** Files that go with the draft. The main process holds them, and the page knows them by handle. */
import { ATTACHMENT_IMAGE_MAX_BYTES, ATTACHMENT_MAX_BYTES, classifyAttachmentName } from "../../../ai-core/index.ts";
import type { AttachmentAddResult } from "../../../pptx-runtime/contract/index.ts";
import { MIB, sumOf } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { attachments, reportFailure } from "../editor/index.ts";
import { type Attachment, useAi } from "./store.ts";

const t = defineMessages({
  rejected: ["无法添加附件：{reason}", "Could not attach: {reason}"],
  unsupported: ["不支持这种文件", "this kind of file is not supported"],
  notFile: ["不是文件", "not a file"],
  unreadable: ["无法读取", "it can't be read"],
  over: ["超过 {size} MB", "larger than {size} MB"],
  noText: [
    "AI 还不能阅读“{name}”。请另存为 docx、pptx、xlsx 或文本文件后再添加。",
    "The AI can't read “{name}” yet. Save it as docx, pptx, xlsx or text, and attach that.",
  ],
  pasted: ["粘贴的图片", "Pasted picture"],
  tooMany: ["一条消息最多带 {count} 个附件。", "A message takes at most {count} attachments."],
  tooLarge: ["一条消息中的图片合计不能超过 5 MB。", "The pictures of one message may take 5 MB together."],
});

const MAX_ATTACHMENTS = 32;

export function isPicture({ name }: { readonly name: string }): boolean {
  return classifyAttachmentName(name).kind === "image";
}

/** The main process's reasons for refusing a file. In its answer, each follows the file's name and a colon. */
const REASONS = new Map([
  ["unsupported attachment type", () => t.unsupported()],
  ["not a file", () => t.notFile()],
  ["unreadable", () => t.unreadable()],
  ["ATTACHMENT_TOO_LARGE", () => t.over({ size: ATTACHMENT_MAX_BYTES / MIB })],
  ["ATTACHMENT_IMAGE_TOO_LARGE", () => t.over({ size: ATTACHMENT_IMAGE_MAX_BYTES / MIB })],
]);

/** Types of files that the main process accepts, although it can't read their text. */
const WITHOUT_TEXT = ["pdf", "doc", "ppt"];

function admit({ accepted, rejected }: AttachmentAddResult): void {
  for (const refusal of rejected) {
    reportFailure(t.rejected({ reason: refusal.replace(/(?<=: )[^:]+$/, (why) => REASONS.get(why)?.() ?? why) }));
  }
  for (const file of accepted) {
    const all = [...useAi.getState().attachments, file];
    const pictureBytes = sumOf(all.filter(isPicture).map(({ sizeBytes }) => sizeBytes));
    if (WITHOUT_TEXT.includes(file.ext)) reportFailure(t.noText({ name: file.name }));
    else if (all.length > MAX_ATTACHMENTS) reportFailure(t.tooMany({ count: MAX_ATTACHMENTS }));
    else if (pictureBytes > ATTACHMENT_IMAGE_MAX_BYTES) reportFailure(t.tooLarge());
    else useAi.setState({ attachments: all });
  }
}

export async function pickAttachments(): Promise<void> {
  const picked = await attachments.pickAttachments();
  if (picked) admit(picked);
}

/**
 * Attaches files that were dropped or pasted. A picture from the clipboard has no file on the disk, so its bytes are
 * sent.
 */
export async function attachFiles(files: readonly File[]): Promise<void> {
  for (const file of files) {
    const handle = await attachments.getPathForFile(file);
    const { kind, extension } = classifyAttachmentName(file.name);
    if (handle) admit(await attachments.addAttachmentPaths([handle]));
    else if (kind !== "image") reportFailure(t.rejected({ reason: file.name }));
    else if (file.size > ATTACHMENT_IMAGE_MAX_BYTES) reportFailure(t.tooLarge());
    else {
      const { accepted, rejected } = await attachments.addPastedImage(await file.arrayBuffer(), extension);
      admit({ accepted: accepted.map((one) => ({ ...one, name: `${t.pasted()}.${one.ext}` })), rejected });
    }
  }
}

export function removeAttachment(file: Attachment): void {
  useAi.setState((state) => ({ attachments: state.attachments.filter((other) => other !== file) }));
}

export async function readPicture({ path }: Attachment): Promise<{ base64: string; mime: string }> {
  const picture = await attachments.readAttachmentImage(path);
  if (!picture.ok) throw new Error(picture.error);
  return { base64: picture.base64, mime: picture.mime };
}
