/** Prepares pictures for edits. */
import { MAX_RESOURCE_BYTES, pictureMediaType } from "../../../pptx-runtime/contract/index.ts";
import { CodedError, MIB } from "../../../shared/index.ts";
import { runtime, upload } from "../editor/index.ts";
import { dataUrlBytes } from "./data-url.ts";

export interface PictureSource {
  /** The bytes, or the reference to a stream of them. */
  readonly base64: string;
  readonly ext: string;
}

const SLICE_BYTES = 32_768;

/** How long a picture in a message may be. A message holds 16 MiB at most, and more than the picture. */
const MAX_SENT_LENGTH = 15 * MIB;
const STREAM_PREFIX = "quorvel-resource:";

/** Tells whether the picture has stayed in the main process because of its size. The page then only has its token. */
export function isStreamed({ base64 }: PictureSource): boolean {
  return base64.startsWith(STREAM_PREFIX);
}

/** A picture in the form in which an edit can carry it. A large one is uploaded first. */
export async function sendable({ base64, ext }: PictureSource): Promise<PictureSource> {
  if (base64.length <= MAX_SENT_LENGTH) return { base64, ext };
  const bytes = dataUrlBytes(base64);
  if (bytes.length > MAX_RESOURCE_BYTES) throw new CodedError("INSERT_FILE_REFUSED", "The picture is too large");
  return { base64: STREAM_PREFIX + (await upload("image", [new Blob([bytes])])), ext };
}

function toBase64(bytes: Uint8Array): string {
  let text = "";
  for (let at = 0; at < bytes.length; at += SLICE_BYTES) {
    text += String.fromCharCode(...bytes.subarray(at, at + SLICE_BYTES));
  }
  return btoa(text);
}

const usualExtension = (ext: string) => ext.toLowerCase().replace(/^jpeg$/, "jpg");

export async function pictureOfFile(file: File): Promise<PictureSource> {
  const ext = usualExtension(/\.([^.]{1,32})$/.exec(file.name)?.[1] ?? "png");
  const { uprightPhoto } = await import("../../metafiles/index.ts");
  const picture = await uprightPhoto(file);
  return { base64: toBase64(new Uint8Array(await picture.arrayBuffer())), ext };
}

export function pictureOfCanvas(canvas: HTMLCanvasElement): PictureSource {
  const base64 = canvas.toDataURL("image/png").split(",")[1];
  if (!base64) throw new Error("The picture could not be encoded");
  return { base64, ext: "png" };
}

/** The picture behind the address that a slide has for it. */
export async function readPictureSource(address: string): Promise<PictureSource | undefined> {
  const bytes = await runtime.readPicture(address);
  const ext = /\/(?:x-)?(\w+)/.exec(pictureMediaType(address) ?? "")?.[1];
  return bytes && ext ? { base64: toBase64(bytes), ext: usualExtension(ext) } : undefined;
}
