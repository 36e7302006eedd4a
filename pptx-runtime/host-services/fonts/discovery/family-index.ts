import { getOrCreate } from "../../../../shared/index.ts";
import { facesInFile, type InstalledFace } from "../font-file.ts";

/** The faces by their family names in any language, in the order of their files. */
export type FamilyIndex = ReadonlyMap<string, readonly InstalledFace[]>;

/** Builds the index. This opens every file, so it is only done if a family isn't found by file names. */
export function buildFamilyIndex(paths: readonly string[]): FamilyIndex {
  const families = new Map<string, InstalledFace[]>();
  for (const face of paths.flatMap(facesInFile)) {
    for (const key of new Set(face.famKeys)) getOrCreate(families, key, () => []).push(face);
  }
  return families;
}
