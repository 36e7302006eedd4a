/** The tools that read the deck and its pages. */
import { z } from "zod";
import { compact, errorMessage } from "../../../shared/index.ts";
import {
  auditSlideLayoutResult,
  collectNodeInfos,
  directionNote,
  formatAudit,
  formatNativeDeckOutline,
  formatSlideDump,
  formatSubPoints,
  formatTemplateTexts,
  formatWordsSetOff,
  joinPresent,
  renderPageMarkdown,
  stateFontsToPx,
  stateGeometryToPx,
} from "../../analysis/index.ts";
import { paintSmall } from "../../host-services/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { elementIdProjector } from "../framework/compact-records.ts";
import { fail, metadata, ok, tellingChanges } from "../framework/results.ts";
import { defineTool, slideIndexSchema } from "../framework/tool.ts";
import { OUTSIDE_THE_DECK, type Page, requirePage, type ToolCall } from "../framework/tool-call.ts";
import { canvasOf } from "../ops/deck-units.ts";

const TABLE_HINT =
  'Single table cells: read_slide with detail:"state" gives table.rows[row][col].text.paragraphs[].runs[] (fontSize in px where it is set, fontFamily, eaFont).';

const pageIndexSchema = z.int().optional().describe("0-based page index: P1 is 0. Give this or slideId.");

export const getDeckOutlineTool = defineTool({
  name: "get_deck_outline",
  kind: "read",
  description:
    "Start here. Reads the structure of the bound deck: the canvas size and, per page, its stable slideId and its elements with ids, px boxes and the beginning of their text. The session-meta lists every slideId in order. Tool indexes are 0-based (P1 is slideIndex 0). On a long deck take the compact view first, then ask for the pages you need.",
  args: {
    detail: z
      .enum(["compact", "elements"])
      .optional()
      .describe('"compact": a line per page. "elements" (default): a line per element.'),
    slides: z.array(z.int().min(0)).min(1).max(100).optional().describe("Only these 0-based pages."),
    maxChars: z.int().min(1000).max(100_000).optional().describe("Cut the outline to this length."),
  },
  run(options, call) {
    const snapshot = call.readSnapshot();
    const project = elementIdProjector(snapshot);
    const outlineSlides = snapshot.outlineSlides.map(({ elements, ...page }, index) => ({
      ...page,
      elements: elements.map((element) => ({ ...element, id: project(element.id, index) })),
    }));
    const outline = formatNativeDeckOutline({ ...snapshot, outlineSlides }, options);
    // The compact form has no texts except for titles.
    const read = options.detail === "compact" ? [] : (options.slides ?? [undefined]);
    const news = read.filter((slide) => call.adapter.noteTextsRead(call.capability, slide));
    const told = joinPresent("\n", [outline, directionNote(snapshot.slides)]);
    const answer = ok(told + metadata(snapshot, { slideIds: snapshot.slideIds }));
    return news.length > 0 ? tellingChanges(answer) : answer;
  },
});

export const readSlideTool = defineTool({
  name: "read_slide",
  kind: "read",
  onPage: true,
  description:
    'Read one page before you edit it. detail "elements" (default) lists the rendered elements with ids, full text, px geometry and the editable texts of charts. detail "state" gives JSON: hidden flag, notes, comments, transition, header and footer, animations, chart data, every paragraph and run, and native tables (cells at table.rows[row][col]). Font sizes, column widths and row heights are px; an absent fontSize means that the text inherits its size, which "elements" tells as it is shown. There are no other modes.',
  args: { slideIndex: pageIndexSchema, detail: z.enum(["elements", "state"]).default("elements") },
  run({ slideIndex, detail }, call) {
    const snapshot = call.readSnapshot();
    const page = requirePage(snapshot, slideIndex);
    const isNews = call.adapter.noteTextsRead(call.capability, page.slideIndex);
    const answer =
      detail === "state"
        ? call.answer(stateInPixels(call, snapshot, page), snapshot)
        : ok(pageDump(call, snapshot, page) + call.metadata(snapshot));
    return isNews ? tellingChanges(answer) : answer;
  },
});

function pageDump(call: ToolCall, snapshot: DeckSnapshot, { slide, slideIndex }: Page): string {
  const types = new Set(collectNodeInfos(slide).map(({ type }) => type));
  const { elements } = call.readState(slideIndex);
  const project = elementIdProjector(snapshot);
  const texts = elements.map(({ id, paragraphs }) => compact({ id: project(id, slideIndex), paragraphs }));
  return joinPresent("\n", [
    `P${slideIndex + 1} slideId ${slide.slideId}`,
    formatSlideDump(slide, types.has("chart") ? elements : undefined),
    types.has("table") && TABLE_HINT,
    formatWordsSetOff(texts),
    formatSubPoints(texts),
    formatTemplateTexts(snapshot.slides, slideIndex, call.readTemplateTexts()),
  ]);
}

function stateInPixels(call: ToolCall, snapshot: DeckSnapshot, { slideIndex }: Page): unknown {
  const { factor } = canvasOf(snapshot);
  const state = call.readState(slideIndex);
  const project = elementIdProjector(snapshot);
  const elements = state.elements.map(({ id, groupId, ...element }) =>
    compact({ id: project(id, slideIndex), groupId: groupId && project(groupId, slideIndex), ...element }),
  );
  return stateGeometryToPx(stateFontsToPx({ ...state, elements }, factor), factor);
}

export const renderSlideTool = defineTool({
  name: "render_slide",
  kind: "read",
  description:
    "See how a page is composed, for style work: a markdown table that mirrors the page's grid, with frame values and measurements of density, alignment and free space. It is lossy (no ids, exact boxes or full text), so edit from read_slide and verify with check_layout.",
  args: { slideIndex: slideIndexSchema },
  run({ slideIndex }, call) {
    const snapshot = call.readSnapshot();
    const { slide } = requirePage(snapshot, slideIndex, OUTSIDE_THE_DECK);
    return ok(renderPageMarkdown(slide, slideIndex + 1) + call.metadata(snapshot));
  },
});

export const snapshotSlideTool = defineTool({
  name: "snapshot_slide",
  kind: "read",
  description:
    "Get a PNG of one page at canvas pixel size, drawn by the editor. Use it for a visual look when check_layout reports a problem. It is neither a correctness check nor a source of ids.",
  args: { slideIndex: slideIndexSchema },
  async run({ slideIndex }, call) {
    const { snapshotSlide } = call.session;
    if (!snapshotSlide) return fail("snapshot_slide is unavailable");
    try {
      const snapshot = call.readSnapshot();
      const { slide } = requirePage(snapshot, slideIndex);
      const { width, height, pngBase64 } = await snapshotSlide({ slideIndex, slide, documentId: snapshot.documentId });
      // The size of an image is in whole pixels, which that of a page may not be.
      if (Math.abs(width - slide.widthPx) >= 1 || Math.abs(height - slide.heightPx) >= 1) {
        return fail(`snapshot is ${width}x${height}, page is ${slide.widthPx}x${slide.heightPx}`);
      }
      const { content } = ok(`P${slideIndex + 1} revision=${snapshot.revision}`);
      return { content: [{ type: "image", data: pngBase64, mimeType: "image/png" }, ...content] };
    } catch (error) {
      return fail(errorMessage(error));
    }
  },
});

export const checkLayoutTool = defineTool({
  name: "check_layout",
  kind: "read",
  onPage: true,
  description:
    "Run the deterministic layout audit on one page: elements out of bounds, text overflow, overlaps, covered or low-contrast text. Findings name element ids and px amounts. Writing tools already return this audit for the pages they touch, so call it for pages that you have not just edited.",
  args: { slideIndex: pageIndexSchema },
  run({ slideIndex }, call) {
    const snapshot = call.readSnapshot();
    const { slide } = requirePage(snapshot, slideIndex);
    const { display, issues } = auditSlideLayoutResult(slide, paintSmall);
    const verdict =
      display.length > 0
        ? formatAudit(display).trim()
        : "✅ Layout audit passed: no overlap/out-of-bounds/text overflow.";
    return ok(verdict + metadata(snapshot, { slideId: slide.slideId, layoutAudit: { scope: "page", issues } }));
  },
});
