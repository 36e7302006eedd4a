/** A presentation's package: where its parts lie, and which of them go when their owner does. */
export { PackageArchive, type SlideSize } from "./archive.ts";
export {
  EMPTY_STATS,
  type PartCleanupStats,
  removePartWithOwnedResources,
  removeRelationshipAndCollectOwnedTarget,
  removeRelationshipsAndCollectOwnedTargets,
  removeUnreferencedOwnedParts,
} from "./part-cleanup.ts";
export { newMediaPart, nextSlidePath } from "./part-names.ts";
export { CHART_PART_RE, LAYOUT_PART_RE, MASTER_PART_RE, PRESENTATION_PATH, THEME_PART_RE } from "./part-paths.ts";
export { attributeValues, model3dRefs } from "./resource-references.ts";
