import { unzipSync } from "fflate";

export interface PackageDifference {
  readonly added: string[];
  readonly removed: string[];
  readonly changed: string[];
  /** Whether the common parts are in another order. */
  readonly reordered: boolean;
}

export const NO_DIFFERENCE: PackageDifference = { added: [], removed: [], changed: [], reordered: false };

/** The parts of a file, read by another ZIP library than the program's. */
export function unzipParts(file: Uint8Array): Map<string, Uint8Array> {
  return new Map(Object.entries(unzipSync(file)).filter(([path]) => !path.endsWith("/")));
}

/** Compares the uncompressed parts of two files. */
export function comparePackages(beforeFile: Uint8Array, afterFile: Uint8Array): PackageDifference {
  const before = unzipParts(beforeFile);
  const after = unzipParts(afterFile);
  const kept = [...before.keys()].filter((path) => after.has(path));
  const differs = (path: string, bytes: Uint8Array) => Buffer.compare(bytes, after.get(path) ?? bytes) !== 0;
  return {
    added: [...after.keys()].filter((path) => !before.has(path)),
    removed: [...before.keys()].filter((path) => !after.has(path)),
    changed: [...before].filter(([path, bytes]) => differs(path, bytes)).map(([path]) => path),
    reordered: [...after.keys()].filter((path) => before.has(path)).some((path, i) => path !== kept[i]),
  };
}
