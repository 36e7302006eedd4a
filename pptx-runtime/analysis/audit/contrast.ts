/** Finds text whose colour is too similar to its background. */
import { colorDistance, contrastRatio, luminance, mixColors } from "../../../ooxml/drawing/portable.ts";
import { clamp, getOrCreate, groupBy, maxOf, minOf, roundTo } from "../../../shared/index.ts";
import type { ChartWedge, PxRect, RenderFill, RenderSlide } from "../../render/index.ts";
import { hexAlpha } from "../../render/portable.ts";
import { holdsPoint, rectGap, rightOf, unionRect } from "../rectangles.ts";
import { bestBy, median } from "../tally.ts";
import { type AuditEntry, collectEntries, decorationLayers, type Layer, seenBounds, wordRects } from "./entries.ts";
import { type AuditIssue, normalIssue } from "./issue.ts";
import { colorBeneath, isOnUneven, pageColor, pointInPolygon } from "./paint.ts";
import { areasBeneathLabels, type GroundAt, labelBox, type PaintPage, paintedGround } from "./painted-ground.ts";
import { SAMPLE_STEP_PX } from "./shapes-and-text.ts";

const LOW_CONTRAST = 1.5;
/**
 * The minimum contrast for the numbers on a chart's bars, slices and areas. It is higher than for other texts, since
 * most of these are larger.
 */
const ON_MARK_CONTRAST = 2;
const LOW_CONTRAST_SHARE = 0.04;
const LOW_CONTRAST_MIN_WIDTH_PX = 4;
/**
 * The conditions for an issue on photographs and gradients, where only some letters may be hard to read: the contrast
 * below which a letter counts, and the minimum share of such letters in the text.
 */
const UNEVEN = { contrast: 1.8, share: 0.3 };
/**
 * If more than this share of the samples is hard to read, the issue is about the whole text, and doesn't name a part of
 * it.
 */
const WHOLE_TEXT_SHARE = 0.9;
/** The points at which the background of a run is sampled, relative to its height and width. */
const SAMPLE_ROW = 0.55;
const SAMPLE_INSET = 0.15;

/** The minimum height of a line with large letters. */
const LARGE_PX = 36;
/** The minimum contrast for large letters. */
const READABLE_CONTRAST = 3;
/** The contrast of text that is easy to read, which a change of colours must preserve. */
const EASY_CONTRAST = 4.5;
/**
 * The minimum luminance of white. White words on strong colours are easier to read than their contrast tells, so that
 * `READABLE_CONTRAST` is sufficient.
 */
const WHITE = 0.75;
/** The share of its contrast that a text can lose without becoming harder to read. */
const AS_GOOD = 0.9;
const HALF = 0.5;

interface Sample {
  readonly x: number;
  readonly source: string;
  readonly color: string;
  readonly beneath: string;
  readonly ratio: number;
  /** Whether the background was determined from the rendered page, because it has several colours. */
  readonly isSeen?: boolean;
  readonly isOnMark?: boolean;
}

export function lowContrastIssues(slide: RenderSlide, entries: readonly AuditEntry[], paint?: PaintPage): AuditIssue[] {
  const texts = [...entries, ...entries.flatMap(chartWords), ...entries.flatMap(cellWords)];
  const sampled = sampledTexts(slide, texts, paint && paintedGround(slide, paint));
  const byLabel = groupBy(sampled, ({ entry }) => entry.label);
  return [...byLabel].flatMap(([label, own]) =>
    finding(
      label,
      own.flatMap(({ samples }) => samples),
    ),
  );
}

/** The cells of a table as separate texts, each with its own background. */
function cellWords(entry: AuditEntry): AuditEntry[] {
  const { node, x, y } = entry;
  if (node.type !== "table" || node.box.rotationDeg !== 0) return [];
  return node.cells.flatMap(({ text, fill, ...cell }) => {
    if (!text) return [];
    const place = { x: x + cell.x, y: y + cell.y, w: cell.w, h: cell.h };
    const box = { ...node.box, ...place };
    const shown = fill.kind === "none" ? (node.bgFill ?? fill) : fill;
    const shape = { type: "shape", id: node.id, sourceId: node.sourceId, box, fill: shown } as const;
    return { ...entry, ...place, shape, textRuns: wordRects(place, text) };
  });
}

/** The colour behind the middle of an element. Undefined over pictures and patterns. */
export function colorBehind(slide: RenderSlide, id: string): string | undefined {
  const entries = collectEntries(slide);
  const entry = entries.find((each) => each.id === id);
  if (!entry) return pageColor(slide.background);
  const layers = [...decorationLayers(slide), ...entries.slice(0, entry.nodeIndex)].reverse();
  return colorBeneath(layers, entry.x + entry.w / 2, entry.y + entry.h / 2, pageColor(slide.background));
}

/** The texts of a chart, each with its own background. */
function chartWords(entry: AuditEntry): AuditEntry[] {
  const { node, x, y } = entry;
  if (node.type !== "chart") return [];
  const marks = [...node.bars, ...(node.wedges ?? []).map(boxOfWedge), ...(node.plotRect?.fill ? [node.plotRect] : [])];
  const areas = areasBeneathLabels(node);
  const textRuns = node.labels
    .filter((label) => label.text.trim() && !label.rotationDeg)
    .map((label) => {
      const place = labelBox(label);
      const middle = [place.x + place.w / 2, place.y + place.h / 2] as const;
      const isOnMark =
        marks.some((mark) => holdsPoint(mark, ...middle)) ||
        areas.some(({ points }) => pointInPolygon(points, ...middle));
      const { color } = label;
      return { ...place, x: x + place.x, y: y + place.y, color, isOnMark, paragraph: 0, source: "chart" };
    });
  const { id, sourceId, box, bgFill: fill = { kind: "none" } } = node;
  return [{ ...entry, shape: { type: "shape", id, sourceId, box, fill }, textRuns }];
}

function boxOfWedge({ cx, cy, outerR }: ChartWedge): PxRect {
  return { x: cx - outerR, y: cy - outerR, w: 2 * outerR, h: 2 * outerR };
}

interface FadedText {
  readonly id: string;
  readonly color: string;
  readonly oldColor: string;
  /** The colours behind the text. */
  readonly grounds: readonly string[];
  /** Whether the element has words in other colours as well. */
  readonly isPart: boolean;
  /** Whether the letters are so large that less contrast is sufficient. */
  readonly isLarge: boolean;
}

/**
 * Finds texts that are harder to read after a change of colours. Each colour in an element is compared separately, so
 * that a few highlighted words count as well.
 */
export function textsThatFaded(before: RenderSlide, after: RenderSlide, paint?: PaintPage): FadedText[] {
  const textsOf = (slide: RenderSlide) =>
    sampledTexts(slide, collectEntries(slide), paint && paintedGround(slide, paint));
  const earlier = new Map(textsOf(before).map(({ entry, samples }) => [entry.id, looksBySource(samples)]));
  return textsOf(after).flatMap(({ entry: { id, textRuns }, samples }) => {
    const isPart = new Set(textRuns.map(({ color }) => color)).size > 1;
    const faded = [...looksBySource(samples)].flatMap(([source, { color, grounds, ...now }]) => {
      const old = earlier.get(id)?.get(source);
      if (!old || !hasFaded(old, { ...now, color })) return [];
      const isLarge = textRuns.every((run) => run.color !== color || run.h >= LARGE_PX);
      return { id, color, oldColor: old.color, grounds, isPart, isLarge };
    });
    return [...new Map(faded.map((each) => [each.color, each])).values()];
  });
}

interface Legibility {
  readonly color: string;
  readonly contrast: number;
  /** The distance between the colours of text and background. Red text can be read on a green of the same lightness. */
  readonly distance: number;
}

/**
 * Whether text in this colour is harder to read than before. A slightly lower contrast doesn't matter, for example that
 * of a white that isn't pure.
 */
export function isFainter(before: number, contrast: number, color: string): boolean {
  const isWhite = (luminance(color) ?? 0) >= WHITE;
  return contrast < Math.min(isWhite ? READABLE_CONTRAST : EASY_CONTRAST, AS_GOOD * before);
}

function hasFaded(before: Legibility, { color, contrast, distance }: Legibility): boolean {
  const isLost = contrast < READABLE_CONTRAST && distance < HALF * before.distance;
  return isLost || isFainter(before.contrast, contrast, color);
}

function looksBySource(samples: readonly Sample[]): Map<string, Legibility & { readonly grounds: readonly string[] }> {
  const bySource = groupBy(samples, ({ source }) => source);
  return new Map(
    [...bySource].map(([source, own]) => {
      const middle = (measure: (sample: Sample) => number) => median(own.map(measure)) ?? Infinity;
      const distance = middle(({ color, beneath }) => colorDistance(color, beneath));
      const grounds = [...new Set(own.map(({ beneath }) => beneath))];
      return [source, { color: own[0]?.color ?? "", grounds, contrast: middle(({ ratio }) => ratio), distance }];
    }),
  );
}

/**
 * Whether an element's text would be easy to read in this colour, or at least as easy as now. Light text on a bar or a
 * picture must stay light, and dark text dark.
 */
export function isReadableIn(slide: RenderSlide, id: string, color: string): boolean {
  const text = sampledTexts(slide, collectEntries(slide)).find(({ entry }) => entry.id === id);
  if (!text) return true;
  const { entry, samples } = text;
  if (samples.length === 0) return entry.textRuns.every((run) => contrast(color, run.color) < READABLE_CONTRAST);
  const isLighter = (words: string, ground: string) => (luminance(words) ?? 0) > (luminance(ground) ?? 0);
  const readable = samples.filter(({ beneath, ratio, color: present }) => {
    const staysAsLight = isLighter(color, beneath) === isLighter(present, beneath) || ratio < LOW_CONTRAST;
    return staysAsLight && contrast(color, beneath) >= clamp(ratio, READABLE_CONTRAST, EASY_CONTRAST);
  });
  return 2 * readable.length >= samples.length;
}

function sampledTexts(slide: RenderSlide, entries: readonly AuditEntry[], groundAt?: GroundAt) {
  const decorations = decorationLayers(slide);
  return entries.flatMap((entry) => {
    const bounds = unionRect(entry.textRuns);
    if (!bounds) return [];
    // The element itself is one of the layers, since its fill is the background of its text.
    const layers = [...decorations, ...entries.slice(0, entry.nodeIndex), asBox(entry)];
    const topDown = layers.filter((layer) => rectGap(seenBounds(layer), bounds) === 0).reverse();
    return { entry, samples: sampleText(entry, topDown, slide.background, groundAt) };
  });
}

/** An element as a rectangle. The text of a shape has the shape's fill as its background, regardless of the outline. */
function asBox({ x, y, w, h, node, shape }: Layer): Layer {
  const box = { x, y, w, h, node };
  if (!shape) return box;
  const { pathData: _, fillPathData: __, ...plain } = shape;
  return { ...box, shape: plain };
}

/** Samples a text where the colour behind it is known. */
function sampleText({ textRuns }: AuditEntry, layers: readonly Layer[], background: RenderFill, groundAt?: GroundAt) {
  const samples: Sample[] = [];
  const backgroundColor = pageColor(background);
  for (const run of textRuns) {
    const { color, source, highlight, isOnMark } = run;
    const [y, inset] = [run.y + SAMPLE_ROW * run.h, SAMPLE_INSET * run.w];
    const ratios = new Map<string, number>();
    for (let x = run.x + inset; x < rightOf(run) - inset; x += SAMPLE_STEP_PX) {
      const spot = { x, source, color };
      if (isOnMark) {
        const beneath = groundAt?.(x, y);
        if (beneath) samples.push({ ...spot, beneath, ratio: contrast(color, beneath), isOnMark });
        continue;
      }
      const seen = groundAt && !highlight && isOnUneven(layers, x, y, background) ? groundAt(x, y) : undefined;
      if (seen) {
        samples.push({ ...spot, beneath: seen, ratio: contrast(color, seen), isSeen: true });
        continue;
      }
      const ground = colorBeneath(layers, x, y, backgroundColor);
      const beneath = highlight ? highlightedOn(ground, highlight) : ground;
      if (beneath)
        samples.push({ ...spot, beneath, ratio: getOrCreate(ratios, beneath, () => contrast(color, beneath)) });
    }
  }
  return samples;
}

/** The colour of a highlight on its background. Undefined if it is translucent and the background is unknown. */
function highlightedOn(ground: string | undefined, highlight: string): string | undefined {
  const opacity = hexAlpha(highlight);
  return opacity >= 1 ? highlight : ground && mixColors(highlight, opacity, ground);
}

/** The contrast of two colours. An invalid colour has the maximum, so that it causes no issue. */
function contrast(color: string, beneath: string): number {
  const ground = luminance(beneath);
  return ground === undefined || luminance(color) === undefined ? Infinity : contrastRatio(color, ground);
}

function finding(label: string, samples: readonly Sample[]): AuditIssue[] {
  const leastOf = ({ isSeen, isOnMark }: Sample) =>
    isOnMark ? ON_MARK_CONTRAST : isSeen ? UNEVEN.contrast : LOW_CONTRAST;
  const low = samples.filter((sample) => sample.ratio < leastOf(sample));
  const worst = bestBy(low, ({ ratio }) => -ratio);
  const share = low.length / samples.length;
  if (!worst || share < (worst.isSeen ? UNEVEN.share : LOW_CONTRAST_SHARE)) return [];
  const columns = low.map(({ x }) => x);
  const [left, right] = [minOf(columns, Infinity), maxOf(columns, -Infinity) + 1];
  const isWhole = share > WHOLE_TEXT_SHARE;
  if (!isWhole && right - left < LOW_CONTRAST_MIN_WIDTH_PX) return [];
  const stretch = isWhole ? "" : ` (x ${Math.round(left)}–${Math.round(right)})`;
  const colors = `${worst.color} on ${worst.beneath} beneath it, contrast ${roundTo(worst.ratio, 1).toFixed(1)}:1`;
  return [normalIssue("overlap", `Low contrast: ${label} text${stretch} is drawn ${colors}`)];
}
