/** Edits what is behind a slide's elements: its background, and the graphics of its layout and master. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { FillModel, OpenedPptx, SlideModel } from "../../model/index.ts";
import {
  type BackgroundPatch,
  type GradientPatch,
  patchSlideBackgroundXml,
  patchSlideShowMasterSpXml,
  removeSlideBackgroundXml,
} from "../../patch/index.ts";
import { buildDecorations, inheritedBackground, slideInheritanceCtx } from "../../slides/index.ts";
import { type ImageSource, imageFillModel, landImage } from "../image-source.ts";
import { withResourceCleanup } from "../resource-cleanup.ts";

export type BackgroundGradient = Pick<GradientPatch, "stops" | "angle" | "radial">;

/** Sets the background without changing the package. An invalid colour throws before anything changes. */
export function writeOwnBackground(slide: SlideModel, patch: BackgroundPatch, model: FillModel): void {
  slide.bodyPrefix = patchSlideBackgroundXml(slide.bodyPrefix, patch);
  slide.background = model;
  slide.bgOwn = true;
  slide.structureDirty = true;
}

export function setSlideBackground(opened: OpenedPptx, slide: SlideModel, fill: string | BackgroundGradient): void {
  withResourceCleanup(opened, slide, () => writeOwnBackground(slide, fill, backgroundModel(fill)));
}

function backgroundModel(fill: string | BackgroundGradient): FillModel {
  if (typeof fill === "string") return { type: "solid", color: fill };
  const stops = fill.stops.map(({ pos, color }) => ({ pos, color }));
  return fill.radial
    ? { type: "gradient", stops, path: "circle" }
    : { type: "gradient", stops, angle: Math.round(fill.angle ?? 0) };
}

/**
 * Sets a picture, of which `srcRect` is cropped. Returns the path of the image part, or null if the image can't be used.
 */
export function setSlideBackgroundImage(
  opened: OpenedPptx,
  slide: SlideModel,
  source: ImageSource,
  tile = false,
  srcRect?: Sides,
): string | null {
  const image = landImage(opened, slide, source);
  if (!image) return null;
  const model = compact({ ...imageFillModel(image.mediaPath, tile), srcRect });
  withResourceCleanup(opened, slide, () => writeOwnBackground(slide, { imageRid: image.rid, tile, srcRect }, model));
  return image.mediaPath;
}

/** Removes the slide's own background, so that it shows that of its layout or master. */
export function resetSlideBackground(opened: OpenedPptx, slide: SlideModel): void {
  withResourceCleanup(opened, slide, () => {
    slide.bodyPrefix = removeSlideBackgroundXml(slide.bodyPrefix);
    delete slide.bgOwn;
    slide.structureDirty = true;
  });
  const { layoutXml, masterXml, ...inherited } = slideInheritanceCtx(opened.archive, slide.path);
  const background = inheritedBackground({ ...inherited, layoutBg: layoutXml, masterBg: masterXml });
  if (background) slide.background = background;
  else delete slide.background;
}

/** Hides or shows the graphics of the layout and master. Footers, dates and slide numbers are visible in both cases. */
export function setSlideBgGraphicsHidden(opened: OpenedPptx, slide: SlideModel, hidden: boolean): void {
  slide.bodyPrefix = patchSlideShowMasterSpXml(slide.bodyPrefix, hidden);
  if (hidden) slide.masterSpHidden = true;
  else delete slide.masterSpHidden;
  slide.structureDirty = true;

  const decorations = buildDecorations(opened.archive, slide);
  if (decorations.length > 0) slide.decorations = decorations;
  else delete slide.decorations;
}
