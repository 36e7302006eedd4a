/** An overview of the whole presentation, within a limited length. */
import { roundTo } from "../../../shared/index.ts";
import type { RenderSlide } from "../../render/index.ts";
import { joinPresent, pageRef } from "../wording.ts";
import { collectLetteredInfos } from "./letters.ts";
import { hasText } from "./node-infos.ts";
import type { OutlineElement, OutlineSlide } from "./outline-slide.ts";
import {
  compactSlideSummary,
  elementPreview,
  fillTag,
  modelElementPreview,
  modelFillTag,
  pageHeader,
} from "./previews.ts";

/** The part of the workspace's snapshot that the outline reads. */
interface OutlinedDeck {
  readonly revision: number;
  readonly sizeEmu: { readonly cx: number };
  readonly slides: readonly RenderSlide[];
  readonly slideIds?: readonly string[];
  readonly outlineSlides?: readonly OutlineSlide[];
}

interface OutlineOptions {
  readonly detail?: "compact" | "elements";
  /** The indexes of the listed slides in their order. By default, all are listed. */
  readonly slides?: readonly number[];
  readonly maxChars?: number;
}

const EMPTY_DECK = { widthPx: 1280, heightPx: 0 };
const TRUNCATION_MARKER = '\n… outline truncated; request detail:"compact" or slides:[...] for more.';
const CLOSING_LINES = {
  compact:
    '(Use slides:[...] with detail:"elements" or read_slide only for pages that need exact ids, full text, or geometry)',
  elements: "(Use read_slide for full text + rendered px geometry; use check_layout to audit a page)",
};

export function formatNativeDeckOutline(deck: OutlinedDeck, options: OutlineOptions = {}): string {
  const { slides } = deck;
  const { detail = "elements" } = options;
  const { widthPx, heightPx } = slides[0] ?? EMPTY_DECK;
  const pages = [...new Set(options.slides ?? slides.keys())].map((index) => {
    const slide = slides[index];
    if (!slide) return `— requested ${pageRef(index)} is unavailable; valid ${validPageRange(slides.length)} —`;
    return detail === "compact"
      ? compactSlideSummary(slide, index, deck.slideIds?.[index])
      : pageElements(deck, slide, index);
  });
  const outline = joinPresent("\n", [
    `canvas ${widthPx}×${roundTo(heightPx, 1)}px`,
    detail === "compact" && `revision ${deck.revision} · ${slides.length} slides`,
    ...pages,
    CLOSING_LINES[detail],
  ]);
  return truncateOutline(outline, options.maxChars);
}

export function validPageRange(count: number): string {
  return count > 0 ? `P1-P${count} (internal indexes 0-${count - 1})` : "no pages";
}

export function truncateOutline(text: string, budget?: number): string {
  if (!budget || text.length <= budget) return text;
  const kept = text.slice(0, Math.max(0, budget - TRUNCATION_MARKER.length)).trimEnd();
  return kept + TRUNCATION_MARKER.slice(0, budget - kept.length);
}

function pageElements(deck: OutlinedDeck, slide: RenderSlide, index: number): string {
  const outline = deck.outlineSlides?.[index];
  const background = outline?.background ? modelFillTag(outline.background) : fillTag(slide.background);
  const infos = collectLetteredInfos(slide);
  // The title of a page can be in a group.
  const textsOfGroup = (id: string) => infos.filter((info) => info.groupId === id && hasText(info)).map(elementPreview);
  // The model's record has no texts of tables.
  const tables = new Map(infos.flatMap((info) => (info.type === "table" ? [[info.id, info]] : [])));
  const preview = (element: OutlineElement) => {
    const table = tables.get(element.id);
    return table ? elementPreview(table) : modelElementPreview(element, deck.sizeEmu.cx / slide.widthPx);
  };
  const previews = outline
    ? outline.elements.flatMap((element) => [preview(element), ...textsOfGroup(element.id)])
    : infos.map(elementPreview);
  return [pageHeader(index, deck.slideIds?.[index], [`bg ${background}`]), ...previews].join("\n  ");
}
