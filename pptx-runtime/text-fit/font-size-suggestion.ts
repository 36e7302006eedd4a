/** Finds the largest font size at which one frame's text fits, by trying sizes on a copy of that frame alone. */
import { CodedError, deepCopy, roundTo } from "../../shared/index.ts";
import {
  type EmuRect,
  hasVisibleText,
  isShapeElement,
  matchesElementRef,
  type ShapeElement,
  type SlideModel,
  type SlideSize,
  setElementFont,
} from "../file/index.ts";
import type { OpRecord } from "../ops/index.ts";
import { buildRenderSlide, makeViewport, ptToPx, type RenderSlideOptions, statedSizePx } from "../render/index.ts";
import { measureText, type TextMeasurement } from "./measure-text.ts";
import { hasUprightText, type TextNode, visibleRuns } from "./text-bounds.ts";

const STEP_PT = 0.5;
const DEFAULT_MIN_PT = 8;
const MIN_PT = 1;
const MAX_PT = 200;

export interface FontSizeRequest {
  /** The element's id in any of its forms. */
  readonly elementId: string;
  /** The slide in the suggested ops: its id, or else its index. */
  readonly slideId?: string;
  readonly slideIndex?: number;
  readonly minFontSizePt?: number;
  readonly maxFontSizePt?: number;
  /** A frame that replaces the element's own for the test. */
  readonly box?: EmuRect;
}

interface FontRange {
  readonly minFontSizePt: number;
  readonly maxFontSizePt: number;
}

interface Search extends FontRange {
  readonly stepPt: typeof STEP_PT;
  readonly attempts: number;
  /** The measurement with the present font size. */
  readonly current: TextMeasurement;
  readonly scope: "text-frame-only";
  readonly applied: false;
}

export type FontSizeSuggestion = Search &
  (
    | { status: "fits"; suggestedFontSizePt: number; suggested: TextMeasurement; operations: OpRecord[] }
    | { status: "no_fit"; suggestedFontSizePt: null; smallestCandidate: TextMeasurement }
  );

export function suggestFontSize(
  slide: SlideModel,
  size: SlideSize,
  options: RenderSlideOptions,
  request: FontSizeRequest,
): FontSizeSuggestion {
  const frame = trialFrame(slide, request);
  const trial: SlideModel = { ...slide, elements: [frame], decorations: [] };
  const render = () => renderAlone(trial, size, options);

  const unchanged = render();
  const range = fontRange(request, largestFontSizePt(unchanged, makeViewport(size, options.fitWidthPx).scale));
  const current = measureText(unchanged);
  const search = { ...range, stepPt: STEP_PT, current, scope: "text-frame-only", applied: false } as const;

  let attempts = 0;
  let measured = current;
  for (const fontSizePt of candidateSizes(range)) {
    if (!setElementFont(trial, frame.id, { fontSizePt })) throw new Error("Font operation rejected the target.");
    measured = measureText(render());
    attempts++;
    if (!measured.fits) continue;
    const operations = opsToApply(request, fontSizePt);
    return { status: "fits", suggestedFontSizePt: fontSizePt, ...search, attempts, suggested: measured, operations };
  }
  return { status: "no_fit", suggestedFontSizePt: null, ...search, attempts, smallestCandidate: measured };
}

function trialFrame({ elements }: SlideModel, { elementId, box }: FontSizeRequest): ShapeElement {
  const [element, rival] = elements.filter((candidate) => matchesElementRef(candidate, elementId));
  if (rival || !isShapeElement(element) || !element.text) {
    throw new Error(
      "Target must be one top-level text/shape element from read_slide; groups and tables are not supported.",
    );
  }
  if (!hasVisibleText(element)) throw new Error("Target has no non-empty text.");
  const { x, y, cx, cy } = box ?? element.transform.offset;
  if (![x, y, cx, cy].every(Number.isFinite) || cx <= 0 || cy <= 0) {
    throw new Error("box must contain finite x/y/cx/cy values and positive width/height.");
  }
  const frame = deepCopy(element);
  frame.transform.offset = { x, y, cx, cy };
  return frame;
}

function renderAlone(trial: SlideModel, size: SlideSize, options: RenderSlideOptions): TextNode {
  const [node] = buildRenderSlide(trial, size, options).nodes;
  if (!node || !hasUprightText(node)) throw new Error("Only unrotated, unflipped horizontal text is supported.");
  return node;
}

/** The largest font size in the document, before any shrinking to fit. */
function largestFontSizePt({ text }: TextNode, slideScale: number): number {
  const largestPx = Math.max(...visibleRuns(text.lines).map(statedSizePx));
  return largestPx / ptToPx(1, slideScale) / text.fontScale;
}

function fontRange(request: FontSizeRequest, currentPt: number): FontRange {
  const max = request.maxFontSizePt ?? Math.max(roundTo(currentPt, 2), request.minFontSizePt ?? MIN_PT);
  const min = request.minFontSizePt ?? Math.min(DEFAULT_MIN_PT, max);
  if (MIN_PT <= min && min <= max && max <= MAX_PT) return { minFontSizePt: min, maxFontSizePt: max };
  throw new CodedError(
    "INVALID_REQUEST",
    `Font range must satisfy ${MIN_PT} <= minFontSizePt <= maxFontSizePt <= ${MAX_PT} (pt); ` +
      `received minFontSizePt=${min}, maxFontSizePt=${max}. ` +
      "Correct the explicit bounds; do not lower the readability floor just to retry.",
  );
}

/** The font sizes in descending order: both limits, and all half points in between. */
function* candidateSizes({ minFontSizePt: min, maxFontSizePt: max }: FontRange): Iterable<number> {
  yield max;
  for (let size = (Math.ceil(max / STEP_PT) - 1) * STEP_PT; size > min; size -= STEP_PT) yield size;
  if (min < max) yield min;
}

function opsToApply({ slideId, slideIndex, elementId, box }: FontSizeRequest, fontSizePt: number): OpRecord[] {
  const target = { slide: slideId ?? slideIndex, el: elementId };
  const setFont = { op: "setFont", target, font: { fontSizePt } };
  return box ? [{ op: "setTransform", target, box, unit: "emu" }, setFont] : [setFont];
}
