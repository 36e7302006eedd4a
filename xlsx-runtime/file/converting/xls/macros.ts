/** A workbook's macros, which newer files keep in a part of their own. */
import {
  decompressOvba,
  readVbaModuleRecords,
  type VbaModule,
  type VbaProject,
  vbaDecoder,
} from "../../../book/index.ts";

/**
 * `streamOf` gives the streams of the project. One that can't be read whole is left out: with it, no program would open
 * the workbook without a complaint.
 */
export function readMacros(
  bytes: Uint8Array,
  streamOf: (path: string) => Uint8Array | undefined,
): VbaProject | undefined {
  const packed = streamOf("VBA/dir");
  if (!packed || !streamOf("PROJECT")) return undefined;
  const modules: VbaModule[] = [];
  try {
    const list = decompressOvba(packed);
    const decoder = vbaDecoder(list);
    for (const { name, type, offset } of readVbaModuleRecords(list)) {
      const source = decompressOvba((streamOf(`VBA/${name}`) ?? new Uint8Array()).subarray(offset));
      modules.push({ name, type, code: decoder.decode(source) });
    }
  } catch {
    return undefined;
  }
  return modules.length > 0 ? { bytes, modules } : undefined;
}
