/** Reads a slide from a package, together with everything that it inherits and refers to. */
import type { SlideModel, SlideParseContext } from "../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";
import { buildDecorations } from "./decorations.ts";
import { readDefaultTextStyle, slideInheritanceCtx } from "./inheritance.ts";
import { parseSlide } from "./parse-slide.ts";
import { TABLE_STYLES_PATH } from "./part-readings.ts";
import { readRelatedParts } from "./related-parts.ts";

/**
 * Parses a slide. Undefined if the archive has no such part. `slideXml` replaces the XML of the part. The time doesn't
 * depend on the number of slides in the deck.
 */
export function parseSlideFromArchive(
  archive: PackageArchive,
  slidePath: string,
  slideXml: string,
  weighFrame?: SlideParseContext["weighFrame"],
): SlideModel;
export function parseSlideFromArchive(archive: PackageArchive, slidePath: string): SlideModel | undefined;
export function parseSlideFromArchive(
  archive: PackageArchive,
  slidePath: string,
  slideXml = archive.readText(slidePath),
  weighFrame?: SlideParseContext["weighFrame"],
): SlideModel | undefined {
  if (slideXml === undefined) return undefined;
  const inherited = slideInheritanceCtx(archive, slidePath, slideXml);
  const { layoutPath, masterPath, layoutXml, masterXml, ...styles } = inherited;
  const ctx: SlideParseContext = {
    ...styles,
    ...readRelatedParts(archive, slidePath),
    weighFrame,
    layoutBg: layoutXml,
    masterBg: masterXml,
    defaultTextStyle: readDefaultTextStyle(archive, PRESENTATION_PATH, styles.theme),
    tableStyles: archive.sharedText(TABLE_STYLES_PATH),
  };
  const slide = parseSlide({ slideXml, path: slidePath, layoutPath, masterPath, ctx });
  const decorations = buildDecorations(archive, slide, inherited);
  if (decorations.length > 0) slide.decorations = decorations;
  return slide;
}
