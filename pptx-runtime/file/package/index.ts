/** The package of a presentation: the paths of its parts, and which of them are deleted together. */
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
export {
  CHART_PART_RE,
  LAYOUT_PART_RE,
  MASTER_PART_RE,
  PRESENTATION_PATH,
  THEME_OVERRIDE_RE,
  THEME_PART_RE,
} from "./part-paths.ts";
export { attributeValues, model3dRefs } from "./resource-references.ts";
