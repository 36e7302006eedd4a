import { bufferView } from "../../../ooxml/index.ts";
import { IMAGE_MIME } from "../../file/index.ts";

/** What an image begins with, a character for each byte, by position. */
const SIGNATURES: readonly (readonly [mime: string, marks: Readonly<Record<number, string>>])[] = [
  ["image/png", { 0: "\x89PNG" }],
  ["image/jpeg", { 0: "\xff\xd8\xff" }],
  ["image/gif", { 0: "GIF8" }],
  ["image/bmp", { 0: "BM" }],
  ["image/webp", { 0: "RIFF", 8: "WEBP" }],
  ["image/tiff", { 0: "II*\0" }],
  ["image/tiff", { 0: "MM\0*" }],
  ["image/x-emf", { 0: "\x01\0\0\0", 40: " EMF" }],
  ["image/x-wmf", { 0: "\xd7\xcd\xc6\x9a" }],
];
const SIGNATURE_BYTES = 44;

const EXT_MIME = new Map([...IMAGE_MIME, ["svg", "image/svg+xml"], ["emf", "image/x-emf"], ["wmf", "image/x-wmf"]]);

function sniffImageMime(bytes: Uint8Array): string | undefined {
  const head = bufferView(bytes).toString("latin1", 0, SIGNATURE_BYTES);
  return SIGNATURES.find(([, marks]) =>
    Object.entries(marks).every(([at, mark]) => head.startsWith(mark, Number(at))),
  )?.[0];
}

/** The type under which a media part is shown. Its bytes count for more than its name. */
export function displayMime(path: string, bytes: Uint8Array): string {
  const extension = /\.([^.]*)$/.exec(path)?.[1]?.toLowerCase() ?? "";
  return sniffImageMime(bytes) ?? EXT_MIME.get(extension) ?? "image/png";
}
