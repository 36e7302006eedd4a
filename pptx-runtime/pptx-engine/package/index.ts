/** The package: a ZIP archive of parts, with their paths, relationships and content types. */
export {
  PackageArchive,
  type PackageRelationship,
  parseRelationships,
  type SlideSize,
} from "./archive.ts";
export { bufferView } from "./bytes.ts";
export {
  addContentTypeOverride,
  contentTypesXml,
  defaultContentType,
  ensureDefaultContentType,
  overrideContentType,
  removeContentTypeOverrides,
} from "./content-types.ts";
export { PackageError } from "./errors.ts";
export {
  EMPTY_STATS,
  type PartCleanupStats,
  removePartWithOwnedResources,
  removeRelationshipAndCollectOwnedTarget,
  removeRelationshipsAndCollectOwnedTargets,
  removeUnreferencedOwnedParts,
} from "./part-cleanup.ts";
export { PartMap } from "./part-map.ts";
export { freePath, newMediaPart, nextPartNumber, nextSlidePath } from "./part-names.ts";
export {
  CHART_PART_RE,
  CONTENT_TYPES_PATH,
  extensionOf,
  LAYOUT_PART_RE,
  MASTER_PART_RE,
  PRESENTATION_PATH,
  relativeTarget,
  relsPathFor,
  resolveTarget,
  sourcePartForRels,
  THEME_PART_RE,
} from "./part-paths.ts";
export {
  appendRel,
  appendRelationship,
  isExternal,
  lowestFreeRelId,
  type NewRelationship,
  relationshipsXml,
  relationshipType,
  relsLeadingTo,
  stripRelationships,
} from "./relationships.ts";
export { attributeValues, model3dRefs } from "./resource-references.ts";
export { readZip, readZipSync } from "./zip-read.ts";
export { writeZip, writeZipSync, type ZipEntry } from "./zip-write.ts";
