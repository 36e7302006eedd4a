/**
 * Chooses colours for a chart's series or slices if the sender specifies none: those of the slide, or else the theme's
 * accents. Every chart gets some, since some programs paint marks without a fill black.
 */
import { ACCENTS, chromaOf, contrastRatio, luminance } from "../../../../ooxml/drawing/portable.ts";
import { isOneOf } from "../../../../shared/index.ts";
import {
  type FillModel,
  type OpenedPptx,
  type SlideElement,
  type SlideModel,
  slideInheritanceCtx,
  type TextBodyModel,
} from "../../../file/index.ts";
import { isNonEmptyList } from "../../fields.ts";
import { distinctMarks, expandMarks, fillColors, NEAR_NEUTRAL_CHROMA, normaliseHex } from "./mark-colors.ts";

const MIN_MARK_CONTRAST = 1.6;
const MAX_MARKS = 6;
const MARK_CANDIDATES = 24;
/** The kinds that are coloured by category rather than by series. */
const CATEGORY_MARKS = ["pie", "pie3D", "doughnut"];

interface MarkRequest {
  readonly kind: string;
  readonly categories: readonly unknown[];
  readonly series: readonly unknown[];
  readonly seriesColors?: readonly unknown[];
  readonly pointColors?: readonly unknown[];
}

/** The colours of a chart's marks: one of the two, or neither if the request has colours of its own. */
interface ChartMarks {
  readonly seriesColors?: string[];
  /** The colours by series and category. */
  readonly pointColors?: string[][];
}

/** Chooses the colours. `ownPalette` has those of a chart that doesn't use the colours of its slide. */
export function chartMarksFor(
  opened: OpenedPptx,
  slideIndex: number,
  chart: MarkRequest,
  ownPalette?: readonly string[],
): ChartMarks {
  if (isNonEmptyList(chart.seriesColors) || isNonEmptyList(chart.pointColors)) return {};
  const palette = ownPalette ?? chartMarkPalette(opened, slideIndex);
  const seriesCount = Math.max(1, chart.series.length);
  if (!isOneOf(chart.kind, CATEGORY_MARKS)) return { seriesColors: expandMarks(palette, seriesCount) };
  const marks = expandMarks(palette, Math.max(1, chart.categories.length));
  return { pointColors: Array.from({ length: seriesCount }, () => [...marks]) };
}

/**
 * Colours for series that are added to a chart with colours other than the theme's: further colours of that chart and
 * the page, or else shades of its own. Undefined for a chart that uses the theme's.
 */
export function colorsBesideOwn(
  opened: OpenedPptx,
  slideIndex: number,
  { own, others, count }: { own: readonly string[]; others: readonly string[]; count: number },
): string[] {
  const slide = opened.deck.slides[slideIndex];
  const [taken, offered] = [own, others].map((colors) => colors.flatMap((color) => normaliseHex(color) ?? []));
  if (!slide || !taken?.length || taken.length < own.length) return [];
  const accents = themeAccents(opened, slide);
  if (taken.some((color) => accents.includes(color))) return [];
  const used = [...(offered ?? []), ...usedMarks(opened, slideIndex)].filter((color) => !accents.includes(color));
  const shades = expandMarks(taken, MARK_CANDIDATES).filter(contrastsWith(slide));
  return distinctMarks([...used, ...shades], count, taken) ?? [];
}

/** The colours that stand out from the slide's background, the most used first, and then those of the theme. */
function chartMarkPalette(opened: OpenedPptx, slideIndex: number): string[] {
  const slide = opened.deck.slides[slideIndex];
  const used = usedMarks(opened, slideIndex);
  if (!slide) return used;
  const accents = themeAccents(opened, slide).filter(contrastsWith(slide));
  // Slides with colours of their own would look odd with those of the theme among them.
  const usesTheme = used.length === 0 || used.some((color) => accents.includes(color));
  return usesTheme ? [...new Set([...used, ...accents])] : used;
}

function contrastsWith({ background }: SlideModel): (color: string) => boolean {
  const ground = luminance(fillColors(background)[0] ?? "") ?? 1;
  return (color) => contrastRatio(color, ground) >= MIN_MARK_CONTRAST;
}

function usedMarks(opened: OpenedPptx, slideIndex: number): string[] {
  const slide = opened.deck.slides[slideIndex];
  if (!slide) return [];
  const standsOut = contrastsWith(slide);
  const used = byFrequency(pageColors(slide.elements, themeInks(opened, slide)));
  return used.filter((color) => chromaOf(color) >= NEAR_NEUTRAL_CHROMA && standsOut(color)).slice(0, MAX_MARKS);
}

/** Sorts colours by frequency. Equally frequent ones keep the order of their first use. */
function byFrequency(colors: readonly string[]): string[] {
  const counts = new Map<string, number>();
  for (const color of colors) counts.set(color, (counts.get(color) ?? 0) + 1);
  return [...counts].sort(([, a], [, b]) => b - a).map(([color]) => color);
}

function themeColors({ archive }: OpenedPptx, slide: SlideModel, names: readonly string[]): string[] {
  const { theme } = slideInheritanceCtx(archive, slide.path);
  return names.flatMap((name) => normaliseHex(theme?.colors[name]) ?? []);
}

const themeAccents = (opened: OpenedPptx, slide: SlideModel) => themeColors(opened, slide, ACCENTS);

/** The colours of plain text. A tinted black isn't grey, but all marks in such colours would look the same. */
const themeInks = (opened: OpenedPptx, slide: SlideModel) => themeColors(opened, slide, ["dk1", "lt1", "dk2", "lt2"]);

/** The colours of fills and text besides those of plain pages and text, in document order and with repeats. Outlines don't count. */
function pageColors(elements: readonly SlideElement[], inks: readonly string[]): string[] {
  const painted = (fill: FillModel | undefined, text: TextBodyModel | undefined) =>
    [...fillColors(fill).flatMap((color) => normaliseHex(color) ?? []), ...textColors(text)].filter(
      (color) => !inks.includes(color),
    );
  return elements.flatMap((element) => {
    switch (element.type) {
      case "group":
        return pageColors(element.children, inks);
      case "text":
      case "shape":
        return painted(element.fill, element.text);
      case "table":
        return element.rows.flat().flatMap(({ fill, text }) => painted(fill, text));
      default:
        return [];
    }
  });
}

function textColors(text: TextBodyModel | undefined): string[] {
  return text?.paragraphs.flatMap(({ runs }) => runs.flatMap(({ color }) => normaliseHex(color) ?? [])) ?? [];
}
