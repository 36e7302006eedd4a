/** Relationships of the standard kinds ("theme", "notesSlide") between two parts of one package. */
import {
  appendRel,
  type NewRelationship,
  relationshipType,
  relativeTarget,
  resolveTarget,
} from "../../../ooxml/index.ts";
import type { PackageArchive } from "../package/index.ts";

export interface RelatedPart {
  /** The id of the relationship. */
  readonly id: string;
  readonly path: string;
}

export function relationTo(fromPath: string, kind: string, toPath: string): NewRelationship {
  return { type: relationshipType(kind), target: relativeTarget(fromPath, toPath) };
}

/** Adds a relationship and gives its id. */
export function relate(archive: PackageArchive, fromPath: string, kind: string, toPath: string): string {
  return appendRel(archive, fromPath, relationTo(fromPath, kind, toPath));
}

/**
 * The related parts of a kind. The whole type is compared, since some extensions have types that end in the same word.
 */
export function relatedParts(archive: PackageArchive, fromPath: string, kind: string): RelatedPart[] {
  const type = relationshipType(kind);
  return [...archive.readRels(fromPath).values()]
    .filter((rel) => rel.type === type)
    .map(({ id, target }) => ({ id, path: resolveTarget(fromPath, target) }));
}
