import { getOrCreate } from "../../../../shared/index.ts";
import { facesInFile, type InstalledFace } from "../font-file.ts";

/** Faces by the key of each family name that they bear, in any language, and in the order of their files. */
export type FamilyIndex = ReadonlyMap<string, readonly InstalledFace[]>;

/** Opens every file, so it is made only once file names have failed to find a family. */
export function buildFamilyIndex(paths: readonly string[]): FamilyIndex {
  const families = new Map<string, InstalledFace[]>();
  for (const face of paths.flatMap(facesInFile)) {
    for (const key of new Set(face.famKeys)) getOrCreate(families, key, () => []).push(face);
  }
  return families;
}
