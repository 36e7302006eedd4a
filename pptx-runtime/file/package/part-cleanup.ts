/** Removes unused parts from the package. A part that belongs to others is deleted with the last reference to it. */
import {
  type PackageRelationship,
  relsPathFor,
  removeContentTypeOverrides,
  resolveTarget,
  sourcePartForRels,
  stripRelationships,
} from "../../../ooxml/index.ts";
import type { PackageArchive } from "./archive.ts";
import { isOwnedResourcePath, model3dRefs } from "./resource-references.ts";

export interface PartCleanupStats {
  readonly relationshipsRemoved: number;
  readonly partsRemoved: number;
  /** The number of removed bytes, without those of relationships parts. */
  readonly bytesRemoved: number;
}

export const EMPTY_STATS: PartCleanupStats = Object.freeze({
  relationshipsRemoved: 0,
  partsRemoved: 0,
  bytesRemoved: 0,
});

/** The XML of parts by path whose edits aren't in the package yet. */
type LiveXml = ReadonlyMap<string, string>;

/** Deletes these parts, and the parts that only they used, unless something else refers to them. */
export function removeUnreferencedOwnedParts(
  archive: PackageArchive,
  candidates: Iterable<string>,
  liveXml?: LiveXml,
): PartCleanupStats {
  const closure = reachable(archive, candidates, (path) => isOwnedResourcePath(path) && archive.has(path));
  if (closure.size === 0) return { ...EMPTY_STATS };
  const retained = reachable(archive, referencesFromOutside(archive, closure, liveXml), (path) => closure.has(path));
  return deleteParts(
    archive,
    [...closure].filter((path) => !retained.has(path)),
  );
}

/**
 * Removes relationships of a part, and then the parts to which only these referred, together with `extraCandidates`.
 */
export function removeRelationshipsAndCollectOwnedTargets(
  archive: PackageArchive,
  sourcePart: string,
  relationshipIds: Iterable<string>,
  extraCandidates: Iterable<string> = [],
  liveXml?: LiveXml,
): PartCleanupStats {
  const rels = archive.readRels(sourcePart);
  const removed = [...new Set(relationshipIds)].flatMap((id) => rels.get(id) ?? []);
  if (removed.length > 0) {
    const relsPath = relsPathFor(sourcePart);
    const ids = new Set(removed.map(({ id }) => id));
    archive.writeText(relsPath, stripRelationships(archive.readText(relsPath) ?? "", ids));
  }
  const candidates = [...internalTargets(sourcePart, removed), ...extraCandidates];
  return { ...removeUnreferencedOwnedParts(archive, candidates, liveXml), relationshipsRemoved: removed.length };
}

export function removeRelationshipAndCollectOwnedTarget(
  archive: PackageArchive,
  sourcePart: string,
  relationshipId: string,
): PartCleanupStats {
  return removeRelationshipsAndCollectOwnedTargets(archive, sourcePart, [relationshipId]);
}

/** Deletes a part and everything that only it used. The caller has to remove the relationships of other parts to it. */
export function removePartWithOwnedResources(
  archive: PackageArchive,
  partPath: string,
  liveXml?: LiveXml,
): PartCleanupStats {
  const candidates = [...targetsOf(archive, partPath), ...(archive.derive(partPath, model3dRefs) ?? [])];
  const part = deleteParts(archive, [partPath]);
  const owned = removeUnreferencedOwnedParts(archive, candidates, liveXml);
  return {
    relationshipsRemoved: 0,
    partsRemoved: part.partsRemoved + owned.partsRemoved,
    bytesRemoved: part.bytesRemoved + owned.bytesRemoved,
  };
}

function internalTargets(sourcePart: string, rels: Iterable<PackageRelationship>): string[] {
  return [...rels].filter((rel) => rel.targetMode !== "External").map((rel) => resolveTarget(sourcePart, rel.target));
}

function targetsOf(archive: PackageArchive, sourcePart: string): string[] {
  return internalTargets(sourcePart, archive.readRels(sourcePart).values());
}

/** All accepted paths that can be reached from `roots` by relationships, including the roots themselves. */
function reachable(archive: PackageArchive, roots: Iterable<string>, accept: (path: string) => boolean): Set<string> {
  const reached = new Set([...roots].filter(accept));
  // The loop also visits paths that are added to the set meanwhile.
  for (const path of reached) {
    for (const target of targetsOf(archive, path).filter(accept)) reached.add(target);
  }
  return reached;
}

/** All paths to which the package itself or a part outside `closure` refers. */
function* referencesFromOutside(
  archive: PackageArchive,
  closure: ReadonlySet<string>,
  liveXml: LiveXml | undefined,
): Generator<string> {
  const mayHoldModels = [...closure].some((path) => path.startsWith("ppt/media/"));
  for (const path of archive.entries.keys()) {
    const source = sourcePartForRels(path);
    if (source !== undefined) {
      // A relationships part whose own part was deleted doesn't count.
      if (source === "" || (archive.has(source) && !closure.has(source))) yield* targetsOf(archive, source);
    } else if (mayHoldModels && path.endsWith(".xml") && !closure.has(path)) {
      const live = liveXml?.get(path);
      yield* live === undefined ? (archive.derive(path, model3dRefs) ?? []) : model3dRefs(live);
    }
  }
}

function deleteParts(archive: PackageArchive, paths: readonly string[]): PartCleanupStats {
  let bytesRemoved = 0;
  for (const path of paths) {
    bytesRemoved += archive.readBytes(path)?.length ?? 0;
    archive.entries.delete(path);
    archive.entries.delete(relsPathFor(path));
  }
  removeContentTypeOverrides(archive, new Set([...paths, ...paths.map(relsPathFor)]));
  return { relationshipsRemoved: 0, partsRemoved: paths.length, bytesRemoved };
}
