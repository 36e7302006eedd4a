import { MIB } from "../../shared/index.ts";
import type { ListedEntry } from "./zip-format.ts";

type PackedForm = Omit<ListedEntry, "path">;

/** Large content stays uncompressed if compressing it saves less than a tenth. It then isn't kept twice in memory. */
const WORTHWHILE = { from: MIB / 4, ratio: 0.9 };

/** The compressed forms of parts. Their arrays are never changed, so the forms stay valid. */
const forms = new WeakMap<Uint8Array, PackedForm>();

/** Stores the compressed form of some bytes, so that they don't have to be compressed again for another archive. */
export function rememberForm(content: Uint8Array, { deflated, data, size, crc }: PackedForm): PackedForm {
  const isSmaller = deflated && (size < WORTHWHILE.from || data.length < size * WORTHWHILE.ratio);
  const form = { deflated: isSmaller, data: isSmaller ? alone(data) : content, size, crc };
  forms.set(content, form);
  return form;
}

export function formOf(content: Uint8Array): PackedForm | undefined {
  return forms.get(content);
}

/** The data is copied, since it would otherwise keep the whole file or buffer in memory. */
function alone(data: Uint8Array): Uint8Array {
  return data.length < data.buffer.byteLength ? new Uint8Array(data) : data;
}
