/** Reads attachments from their original places, after checking that the file is unchanged since it was attached. */
import type { Stats } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { AttachmentFormat } from "../../../../ai-core/index.ts";
import { imageType, startThread, WorkThread } from "../../../../machine/index.ts";
import { MAX_EXTRACTED_CHARS } from "../../../../ooxml/index.ts";
import type { AttachmentImage, AttachmentText } from "../../../../pptx-runtime/contract/index.ts";
import { clamp, decodeText } from "../../../../shared/index.ts";
import { integerOr } from "../integer-or.ts";
import type { OfficeFile } from "./attachment.worker.ts";

const MAX_WINDOW_CHARS = 48_000;
const MAX_MS = 60_000;
const MAX_HEAP_MB = 1024;

/** Reads documents in a worker. All editors share this process, and a large workbook takes seconds. */
const extraction = new WorkThread<OfficeFile, string | null | undefined>(
  () => startThread("attachment", import.meta.url, { resourceLimits: { maxOldGenerationSizeMb: MAX_HEAP_MB } }),
  MAX_MS,
);

export interface Attachment {
  readonly owner: number;
  readonly name: string;
  readonly format: AttachmentFormat;
  readonly path: string;
  readonly stamp: Pick<Stats, "size" | "mtimeMs">;
  /** Whether the file was created by the broker, for pasted content. */
  readonly pasted: boolean;
}

export function refusal(error: string) {
  return { ok: false, error } as const;
}

export function isImageOfType(bytes: Uint8Array, mime: string): boolean {
  return `image/${imageType(bytes)}` === mime;
}

export async function readText(attachment: Attachment, from: unknown, maxChars: unknown): Promise<AttachmentText> {
  const read = await readStably(attachment);
  if (!read.ok) return read;
  const { extension } = attachment.format;
  const whole = await wholeText(attachment.format, read.bytes).catch(() => null);
  if (whole === null) return refusal(`Text extraction failed for .${extension}`);
  if (whole === undefined) return refusal(`Text extraction for .${extension} is not available yet`);
  const offset = Math.max(0, integerOr(from, 0));
  const text = whole.slice(offset, offset + clamp(integerOr(maxChars, MAX_WINDOW_CHARS), 1, MAX_WINDOW_CHARS));
  return { ok: true, name: attachment.name, totalChars: whole.length, offset, text };
}

async function wholeText({ extension, parser }: AttachmentFormat, bytes: Buffer): Promise<string | null | undefined> {
  if (parser !== "plain-text") return extraction.ask({ extension, bytes });
  return (decodeText(bytes)?.text ?? bytes.toString()).slice(0, MAX_EXTRACTED_CHARS);
}

export async function readImage(attachment: Attachment): Promise<AttachmentImage> {
  const { format } = attachment;
  if (format.kind !== "image") return refusal("ATTACHMENT_NOT_IMAGE");
  const read = await readStably(attachment);
  if (!read.ok) return read;
  if (!isImageOfType(read.bytes, format.mime)) return refusal("ATTACHMENT_IMAGE_INVALID");
  return { ok: true, base64: read.bytes.toString("base64"), mime: format.mime };
}

async function readStably({ path, stamp }: Attachment) {
  const isUnchanged = async () => {
    const status = await stat(path);
    return status.isFile() && status.size === stamp.size && status.mtimeMs === stamp.mtimeMs;
  };
  try {
    const bytes = (await isUnchanged()) && (await readFile(path));
    return bytes && (await isUnchanged()) ? ({ ok: true, bytes } as const) : refusal("ATTACHMENT_CHANGED");
  } catch {
    return refusal("ATTACHMENT_UNREADABLE");
  }
}
