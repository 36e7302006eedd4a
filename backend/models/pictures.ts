/** Reads pictures from files for a model. */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { type AgentImage, ATTACHMENT_IMAGE_MAX_BYTES, classifyAttachmentName } from "../../ai-core/index.ts";
import { imageType } from "../../machine/index.ts";
import { isOneOf, MIB } from "../../shared/index.ts";

/** Some providers limit the size of the base64 text, which is a third larger than the picture. */
const MAX_BYTES = (ATTACHMENT_IMAGE_MAX_BYTES * 3) / 4;

export function isPictureName(path: string): boolean {
  return classifyAttachmentName(basename(path)).kind === "image";
}

/** Reads a picture, whose type is recognised by its content, since providers refuse one with the wrong type. */
export async function readPicture(path: string): Promise<AgentImage> {
  if ((await stat(path)).size > MAX_BYTES) {
    throw new Error(`A picture of more than ${MAX_BYTES / MIB} MiB cannot be shown`);
  }
  const bytes = await readFile(path);
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif", "webp"])) throw new Error("This is no PNG, JPEG, GIF or WebP picture");
  return { base64: bytes.toString("base64"), mime: `image/${type}` };
}
