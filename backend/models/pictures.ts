/** Pictures from files, for a model to see. */
import { readFile, stat } from "node:fs/promises";
import { basename } from "node:path";
import { type AgentImage, ATTACHMENT_IMAGE_MAX_BYTES, classifyAttachmentName } from "../../ai-core/index.ts";
import { imageType } from "../../machine/index.ts";
import { isOneOf, MIB } from "../../shared/index.ts";

/** Some providers measure the text that a picture is sent as, which is a third longer. */
const MOST_BYTES = (ATTACHMENT_IMAGE_MAX_BYTES * 3) / 4;

export function isPictureName(path: string): boolean {
  return classifyAttachmentName(basename(path)).kind === "image";
}

/** Its type is taken from its bytes, since providers refuse one that is misnamed. */
export async function readPicture(path: string): Promise<AgentImage> {
  if ((await stat(path)).size > MOST_BYTES) {
    throw new Error(`A picture of more than ${MOST_BYTES / MIB} MiB cannot be shown`);
  }
  const bytes = await readFile(path);
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif", "webp"])) throw new Error("This is no PNG, JPEG, GIF or WebP picture");
  return { base64: bytes.toString("base64"), mime: `image/${type}` };
}
