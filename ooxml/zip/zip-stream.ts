/** Decompresses data without zlib, with the stream that browsers provide. */
import { unsafe } from "./zip-directory.ts";
import type { ListedEntry } from "./zip-format.ts";

/** Decompresses data to exactly the stated size, on which the limits are based. */
export async function inflateEntry({ path, data, deflated, size }: ListedEntry): Promise<Uint8Array<ArrayBuffer>> {
  if (!deflated) return new Uint8Array(data.subarray(0, size));
  const content = new Uint8Array(size);
  let length = 0;
  const reader = new Blob([new Uint8Array(data)])
    .stream()
    .pipeThrough(new DecompressionStream("deflate-raw"))
    .getReader();
  for (let step = await reader.read(); !step.done; step = await reader.read()) {
    if (length + step.value.length > size) {
      await reader.cancel();
      throw unsafe(`${path} outgrows its stated size`);
    }
    content.set(step.value, length);
    length += step.value.length;
  }
  return content.subarray(0, length);
}
