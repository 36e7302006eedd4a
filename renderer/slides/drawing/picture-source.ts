/** Pictures in the form in which edits take them. */
import { pictureMediaType } from "../../../pptx-runtime/contract/index.ts";
import { runtime } from "../editor/index.ts";

export interface PictureSource {
  /** The bytes, or the reference to a stream of them. */
  readonly base64: string;
  readonly ext: string;
}

const SLICE_BYTES = 32_768;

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
  return { base64: toBase64(new Uint8Array(await file.arrayBuffer())), ext };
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
