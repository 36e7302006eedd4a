/** Stores what people attach. Each upload has a folder of its own, and never changes. */
import { randomUUID } from "node:crypto";
import { stat, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { classifyAttachmentName } from "../../ai-core/index.ts";
import { type Attachment, UPLOAD_MAX_BYTES, UPLOAD_PREFIX } from "../../shared/conversation/index.ts";
import { orElse } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { safeFileName } from "./file-name.ts";
import { mediaTypeOf } from "./file-response.ts";
import { makeFolder } from "./openness.ts";

/**
 * People may open an upload in another program. Agents read a copy, and would never see what was saved over the
 * original.
 */
const READ_ONLY = 0o400;

const UPLOAD_ADDRESS = new RegExp(`^${UPLOAD_PREFIX}([0-9a-f-]{36})/([^/]+)$`);

/** `view` is a smaller version of a picture, which models see in its place. */
export async function keepUpload(backend: Backend, file: File, view?: File): Promise<Attachment> {
  if (file.size > UPLOAD_MAX_BYTES) refuse("UPLOAD_TOO_LARGE");
  const url = `${UPLOAD_PREFIX}${randomUUID()}/${encodeURIComponent(safeFileName(file.name))}`;
  const path = uploadPath(backend, url);
  await makeFolder(dirname(path));
  await writeFile(path, new Uint8Array(await file.arrayBuffer()), { mode: READ_ONLY });
  if (view) await writeFile(viewPath(path), new Uint8Array(await view.arrayBuffer()), { mode: READ_ONLY });
  return describeUpload(backend, url);
}

export function viewPath(upload: string): string {
  return `${upload}.view`;
}

export async function describeUpload(backend: Backend, url: string): Promise<Attachment> {
  const path = uploadPath(backend, url);
  const { size: fileSize } = await stat(path).catch(() => refuse("FILE_NOT_FOUND"));
  const fileName = basename(path);
  const type = classifyAttachmentName(fileName).kind === "image" ? "image" : "file";
  return { type, url, fileName, mimeType: mediaTypeOf(path), fileSize };
}

export function uploadPath({ settings }: Backend, url: string): string {
  const [, id, encoded = ""] = UPLOAD_ADDRESS.exec(url) ?? [];
  const name = orElse(() => decodeURIComponent(encoded), undefined);
  return id && name && name === safeFileName(name)
    ? join(settings.dataRoot, "uploads", id, name)
    : refuse("FILE_NOT_FOUND");
}
