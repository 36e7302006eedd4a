/** Sets a slide's background. Shapes that serve as one get the same fill, since they would hide it. */
import type { Sides } from "../../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE } from "../../../../shared/index.ts";
import {
  type GradientPatch,
  hasVisibleText,
  type ImageSource,
  isShapeElement,
  type OpenedPptx,
  resetSlideBackground,
  type SlideElement,
  type SlideModel,
  type SlideSize,
  setElementFill,
  setSlideBackground,
  setSlideBackgroundImage,
  setSlideBgGraphicsHidden,
} from "../../../file/index.ts";
import { imageSourceOf, isFiniteNumber } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord } from "../../op.ts";
import { resolveSlide } from "../../targets.ts";
import { optionalSrcRect } from "../insert/insert-ops.ts";

/** The share of the page that a backdrop may leave bare on each side. */
const BACKDROP_MARGIN = 0.05;

type Background =
  | { kind: "solid" | "gradient"; fill: string | GradientPatch }
  | { kind: "image"; source: ImageSource; tile: boolean; crop: Sides | undefined }
  | { kind: "reset" }
  | { kind: "graphics"; hidden: boolean };

export const setBackgroundOp = defineOp({
  scope: "slide",
  setsColors: true,
  validate: (op, ctx) => ({ slide: resolveSlide(ctx, op).slide, background: readBackground(op) }),
  apply({ slide, background }, { opened }, op) {
    switch (background.kind) {
      case "solid":
      case "gradient":
        setSlideBackground(opened, slide, background.fill);
        repaintFullBleedBackdrops(opened, slide, background.fill);
        return { after: { kind: background.kind } };
      case "image": {
        const mediaPath = setSlideBackgroundImage(opened, slide, background.source, background.tile, background.crop);
        if (!mediaPath) throw refusal(op, "the image could not be landed");
        repaintFullBleedBackdrops(opened, slide, "none");
        return { after: { kind: "image", mediaPath } };
      }
      case "reset":
        resetSlideBackground(opened, slide);
        return { after: background };
      case "graphics":
        setSlideBgGraphicsHidden(opened, slide, background.hidden);
        return { after: background };
    }
  },
});

function readBackground(op: OpRecord): Background {
  const { kind } = op;
  switch (kind) {
    case "solid":
      if (typeof op.color !== "string") throw new GuidedError('op "setBackground" solid needs "color".');
      return { kind, fill: op.color };
    case "gradient":
      return { kind, fill: readGradient(op) };
    case "image":
      return { kind, source: readImageSource(op), tile: op.tile === true, crop: optionalSrcRect(op) };
    case "reset":
      return { kind };
    case "graphics":
      return { kind, hidden: op.hidden === true };
    default:
      throw needs(op, '"kind": solid/gradient/image/reset/graphics');
  }
}

function readGradient({ from, to, radial, angleDeg }: OpRecord): GradientPatch {
  if (typeof from !== "string" || typeof to !== "string")
    throw new GuidedError('op "setBackground" gradient needs "from"/"to" colors.');
  const stops = [
    { pos: 0, color: from },
    { pos: 1, color: to },
  ];
  if (radial) return { stops, radial: true };
  return { stops, angle: isFiniteNumber(angleDeg) ? Math.round(angleDeg * ANGLE_UNITS_PER_DEGREE) : 0 };
}

function readImageSource(op: OpRecord): ImageSource {
  const source = imageSourceOf(op.source);
  if (source) return source;
  throw new GuidedError('op "setBackground" image needs "source": {bytes, ext} or {mediaPath}.');
}

function repaintFullBleedBackdrops(opened: OpenedPptx, slide: SlideModel, fill: string | GradientPatch): void {
  for (const element of slide.elements) {
    if (isBlankPaintedShape(element) && coversPage(element, opened.deck.size))
      setElementFill(opened, slide, element.id, fill);
  }
}

function isBlankPaintedShape(element: SlideElement): boolean {
  if (!isShapeElement(element)) return false;
  return !hasVisibleText(element) && (element.fill?.type === "solid" || element.fill?.type === "gradient");
}

function coversPage({ transform: { offset } }: SlideElement, page: SlideSize): boolean {
  const spans = (start: number, length: number, whole: number) =>
    start <= whole * BACKDROP_MARGIN && start + length >= whole * (1 - BACKDROP_MARGIN);
  return spans(offset.x, offset.cx, page.cx) && spans(offset.y, offset.cy, page.cy);
}
