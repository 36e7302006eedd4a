import { MIB } from "../../shared/index.ts";
import type { ListedEntry } from "./zip-format.ts";

type PackedForm = Omit<ListedEntry, "path">;

/** Large content that deflating gains less on is stored, and so not kept twice. */
const WORTHWHILE = { from: MIB / 4, ratio: 0.9 };

/** Part bytes never change in place, so how they lie in an archive holds for as long as anyone keeps them. */
const forms = new WeakMap<Uint8Array, PackedForm>();

/** Keeps it for the next archive that these very bytes go into, which need not be compressed or summed up again. */
export function rememberForm(content: Uint8Array, { deflated, data, size, crc }: PackedForm): PackedForm {
  const isSmaller = deflated && (size < WORTHWHILE.from || data.length < size * WORTHWHILE.ratio);
  const form = { deflated: isSmaller, data: isSmaller ? alone(data) : content, size, crc };
  forms.set(content, form);
  return form;
}

export function formOf(content: Uint8Array): PackedForm | undefined {
  return forms.get(content);
}

/** Copied out of a file or a compressor's buffer, which it would keep alive. */
function alone(data: Uint8Array): Uint8Array {
  return data.length < data.buffer.byteLength ? new Uint8Array(data) : data;
}
