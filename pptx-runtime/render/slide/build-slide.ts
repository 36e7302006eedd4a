import { compact } from "../../../shared/index.ts";
import {
  coversPage,
  hasVisibleText,
  isShapeElement,
  readSlideHiddenXml,
  type ShapeElement,
  type SlideElement,
  type SlideModel,
  type SlideSize,
  strokeInvisible,
} from "../../file/index.ts";
import { HeuristicMetrics, type TextMetrics } from "../text/index.ts";
import { type MediaResolver, makeViewport, type RenderNode, type RenderSlide, resolveFill } from "../tree/index.ts";
import { buildNode } from "./build-node.ts";
import { withBackgroundFill, withDateOf, withSlideNum } from "./substitutions.ts";

/** The maximum area relative to the page. Larger pictures are decorations that extend beyond the edges. */
const MAX_COVER_AREA = 1.5;

export interface RenderSlideOptions {
  readonly fitWidthPx: number;
  /** The fonts' metrics. Without them, text is measured by estimates. */
  readonly metrics?: TextMetrics;
  /** Resolves media. Without it, images have no data URL. */
  readonly media?: MediaResolver;
  /** The slide's number. Without it, slide-number fields show their stored text. */
  readonly slideNo?: number;
}

/**
 * Builds the render tree of a slide, a layout or a master, with today's date. It reads no files and changes nothing.
 */
export function buildRenderSlide(slide: SlideModel, size: SlideSize, options: RenderSlideOptions): RenderSlide {
  const { fitWidthPx, metrics = new HeuristicMetrics(), media, slideNo } = options;
  const viewport = makeViewport(size, fitWidthPx);
  const today = new Date();
  const build = (element: SlideElement) => {
    const numbered = slideNo === undefined ? element : withSlideNum(element, slideNo);
    const dated = withDateOf(numbered, today);
    const filled = slide.background ? withBackgroundFill(dated, slide.background) : dated;
    return buildNode(filled, { viewport, metrics, media });
  };

  const nodes: RenderNode[] = [];
  for (const decoration of slide.decorations ?? []) {
    const node = build(decoration);
    if (node && node.type !== "placeholder-chip") nodes.push({ ...node, decoration: true });
  }
  let inBackground = true;
  for (const element of slide.elements) {
    inBackground &&= isBackgroundLikeElement(element, size);
    const node = build(element);
    if (node) nodes.push(inBackground ? { ...node, background: true } : node);
  }
  for (const control of slide.controls ?? []) {
    const node = build(control);
    if (node) nodes.push({ ...node, decoration: true });
  }
  return compact<RenderSlide>({
    ...viewport,
    background: resolveFill(slide.background, viewport, media),
    bgOwn: slide.bgOwn || undefined,
    bgGraphicsHidden: slide.masterSpHidden || undefined,
    nodes,
    hidden: readSlideHiddenXml(slide.bodyPrefix) || undefined,
    layoutPath: slide.layoutPath,
  });
}

/** Many decks paint their background with a picture or a rectangle over the whole page. */
function isBackgroundLikeElement(element: SlideElement, size: SlideSize): boolean {
  if (element.transform.rot !== 0 || !coversPage(element.transform.offset, size, MAX_COVER_AREA)) return false;
  if (element.type === "picture") return !element.media && strokeInvisible(element.stroke);
  return isShapeElement(element) && isPlainPanel(element);
}

function isPlainPanel(shape: ShapeElement): boolean {
  const { placeholder, fill, presetGeometry = "rect", customGeometry, stroke } = shape;
  const painted = fill?.type === "solid" || fill?.type === "gradient" || fill?.type === "image";
  const rectangular = presetGeometry === "rect" && !customGeometry;
  return !placeholder && painted && rectangular && strokeInvisible(stroke) && !hasVisibleText(shape);
}
