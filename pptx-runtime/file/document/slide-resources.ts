/** Removes relationships and parts that are no longer used after an edit of a slide. */
import type { OpenedPptx, SlideModel } from "../model/index.ts";
import {
  attributeValues,
  EMPTY_STATS,
  model3dRefs,
  type PartCleanupStats,
  removeRelationshipsAndCollectOwnedTargets,
} from "../package/index.ts";
import { currentSlideXml } from "./slide-text.ts";

/** The current XML by path of slides with edits that aren't in the package yet. */
export function liveSlideXml({ deck }: OpenedPptx): Map<string, string> {
  return new Map(
    deck.slides.filter((slide) => slide.structureDirty).map((slide) => [slide.path, currentSlideXml(slide)]),
  );
}

/**
 * Removes the resources that were used in `previousXml` and aren't in `currentXml`. Those that neither uses stay, such
 * as the layout.
 */
export function cleanupSupersededSlideResources(
  opened: OpenedPptx,
  slide: SlideModel,
  previousXml: string,
  currentXml: string,
): PartCleanupStats {
  const rels = opened.archive.readRels(slide.path);
  const ids = dropped(attributeValues, previousXml, currentXml).filter((id) => rels.has(id));
  const models = dropped(model3dRefs, previousXml, currentXml);
  if (ids.length === 0 && models.length === 0) return { ...EMPTY_STATS };
  const liveXml = liveSlideXml(opened).set(slide.path, currentXml);
  return removeRelationshipsAndCollectOwnedTargets(opened.archive, slide.path, ids, models, liveXml);
}

/** Removes the resources of a deleted element. Called once the element has been removed from `slide`. */
export function cleanupDeletedElementResources(
  opened: OpenedPptx,
  slide: SlideModel,
  removedElementXml: string,
): PartCleanupStats {
  const ids = [...opened.archive.readRels(slide.path).keys()];
  const mayRefer = ids.some((id) => removedElementXml.includes(id)) || model3dRefs(removedElementXml).size > 0;
  if (!mayRefer) return { ...EMPTY_STATS };
  return cleanupSupersededSlideResources(opened, slide, removedElementXml, currentSlideXml(slide));
}

function dropped(referencesOf: (xml: string) => Set<string>, previousXml: string, currentXml: string): string[] {
  const current = referencesOf(currentXml);
  return [...referencesOf(previousXml)].filter((reference) => !current.has(reference));
}
