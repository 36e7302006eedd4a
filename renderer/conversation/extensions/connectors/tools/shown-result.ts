/** Makes a tool's result readable for people. */
import { isRecord } from "../../../../../shared/index.ts";

const PICTURE_TYPE = /^image\/(png|jpeg|gif|webp)$/;

interface ShownResult {
  readonly json: string;
  /** The addresses of the pictures. */
  readonly pictures: readonly string[];
}

/** Splits a result into its text, its pictures and its JSON. In the JSON, binary data is replaced by its size. */
export function shownResult(result: unknown): ShownResult {
  const pictures: string[] = [];
  const briefly = (_: string, value: unknown) => {
    if (!isRecord(value)) return value;
    const { type, mimeType, data, blob } = value;
    if (typeof data === "string" && (type === "image" || type === "audio")) {
      if (PICTURE_TYPE.test(String(mimeType))) pictures.push(`data:${mimeType};base64,${data}`);
      return { ...value, data: sizeOf(data) };
    }
    return typeof blob === "string" ? { ...value, blob: sizeOf(blob) } : value;
  };
  return { json: JSON.stringify(result, briefly, 2), pictures };
}

function sizeOf(base64: string): string {
  return `(${Math.ceil((base64.length * 3) / 4 / 1024)} KB)`;
}
