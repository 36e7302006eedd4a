/**
 * Copies elements as plain data that doesn't depend on their deck. They can be pasted after the original was deleted,
 * and into other decks.
 */

import {
  attrOfFirst,
  isExternal,
  type PackageRelationship,
  resolveTarget,
  withInheritedNamespaces,
} from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  type CarriedParts,
  collectParts,
  isSlideLink,
  type TableStyleDefinitions,
  tableStylesUsedBy,
  textDefaults,
} from "../../deck/index.ts";
import { patchedElementXml } from "../../document/index.ts";
import {
  type ElementTransform,
  isShapeElement,
  type OpenedPptx,
  type SlideElement,
  type SlideModel,
} from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { relationshipRefs } from "../relationship-refs.ts";

export interface CopiedRelationship {
  /** The relationship id in the copied XML. */
  readonly rid: string;
  readonly type: string;
  /** The part's path in the source package. If `external` is set, the target is as written. */
  readonly target: string;
  readonly external?: boolean;
  /** For a link to a slide: the `openingId` of the deck's archive. */
  readonly openingId?: string;
  /** The part and all that it reaches, as they were when copied. */
  readonly carried?: CarriedParts;
}

export interface CopiedElement {
  readonly xml: string;
  /** The relationships without duplicates, in the order of their first use. */
  readonly rels: readonly CopiedRelationship[];
  readonly tableStyles?: TableStyleDefinitions;
  /** The text defaults of the source deck, which apply to its text boxes. */
  readonly textDefaults?: string;
  /** The position that a shape inherited from its layout, since another slide's layout may have a different one. */
  readonly transform?: ElementTransform;
}

/** The element in a diagram's data part whose `relId` is the slide's relationship to the diagram's drawing. */
export const DIAGRAM_DRAWING_LINK = "dsp:dataModelExt";

/** Copies a top-level element with its pending edits. */
export function copyElementData({ archive }: OpenedPptx, slide: SlideModel, element: SlideElement): CopiedElement {
  const xml = withInheritedNamespaces(patchedElementXml(element), slide.bodyPrefix);
  const slideRels = archive.readRels(slide.path);
  const named = relationshipRefs(xml).flatMap((id) => slideRels.get(id) ?? []);
  const drawings = named
    .filter(({ type }) => type.endsWith("/diagramData"))
    .map(({ target }) => archive.readText(resolveTarget(slide.path, target)) ?? "")
    .flatMap((data) => slideRels.get(attrOfFirst(data, DIAGRAM_DRAWING_LINK, "relId") ?? "") ?? []);
  const rels = [...new Set([...named, ...drawings])].map((rel) => copyRelationship(archive, slide, rel));
  const transform = isShapeElement(element) ? structuredClone(element.transform) : undefined;
  return compact({
    xml,
    rels,
    tableStyles: tableStylesUsedBy(archive, xml),
    textDefaults: textDefaults(archive),
    transform,
  });
}

function copyRelationship(archive: PackageArchive, slide: SlideModel, rel: PackageRelationship): CopiedRelationship {
  const { id: rid, type, target } = rel;
  if (isExternal(rel)) return { rid, type, target, external: true };
  const path = resolveTarget(slide.path, target);
  return isSlideLink(type)
    ? { rid, type, target: path, openingId: archive.openingId }
    : { rid, type, target: path, carried: collectParts(archive, [path]) };
}
