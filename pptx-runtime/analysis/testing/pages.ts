/** Pages of 1280 × 720 from a few words about each element, rendered from real slide XML. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import {
  buildRenderSlide,
  HeuristicMetrics,
  type RenderSlide,
  type TextMetrics,
  type TextRunStyle,
} from "../../render/index.ts";
import {
  type Box,
  buildDeck,
  type DeckDescription,
  groupXml,
  pictureXml,
  shapeXml,
  solidFillXml,
  TINY_PNG,
} from "../../testing/index.ts";

export interface Look {
  readonly px?: number;
  readonly color?: string;
  readonly fill?: string;
  readonly stroke?: string;
  readonly preset?: string;
  /** Attributes of `a:bodyPr`. */
  readonly body?: string;
}

export const inEmu = ([x, y, w, h]: Box): Box => [emu(x), emu(y), emu(w), emu(h)];
const emu = (px: number) => Math.round(px * EMU_PER_PX);

function paint({ fill, stroke }: Look): string {
  const solid = (hex: string) =>
    hex.length === 8
      ? `<a:solidFill><a:srgbClr val="${hex.slice(0, 6)}"><a:alpha val="50000"/></a:srgbClr></a:solidFill>`
      : solidFillXml(hex);
  return (fill ? solid(fill) : "") + (stroke ? `<a:ln w="12700">${solid(stroke)}</a:ln>` : "");
}

/** A text box without insets. Each line is a paragraph, and can have its own look. */
export function text(
  id: number,
  box: Box,
  lines: string | readonly (readonly [string, Look])[],
  look: Look = {},
): string {
  const paragraphs = (typeof lines === "string" ? lines.split("\n").map((line) => [line, look] as const) : lines).map(
    ([words, { px = 20, color = "222222" }]) =>
      `<a:p><a:r><a:rPr sz="${px * 75}">${solidFillXml(color)}</a:rPr><a:t>${words}</a:t></a:r></a:p>`,
  );
  const bodyPr = `<a:bodyPr lIns="0" tIns="0" rIns="0" bIns="0" ${look.body ?? ""}/>`;
  const xml = shapeXml({ id, box: inEmu(box), paragraphs: paragraphs.join(""), bodyPr, properties: paint(look) });
  return xml.replace("<p:cNvSpPr/>", '<p:cNvSpPr txBox="1"/>');
}

/** A fill of eight digits is half transparent. */
export function panel(id: number, box: Box, fill = "E5E7EB", look: Look = {}): string {
  return shapeXml({ id, box: inEmu(box), preset: look.preset, properties: paint({ ...look, fill }) });
}

export const picture = (id: number, box: Box) => pictureXml("rId2", { id, box: inEmu(box) });

/** Its children are placed on the page, not in the group. */
export const group = (id: number, box: Box, ...children: string[]) => groupXml(children, { id, box: inEmu(box) });

export function deckOf(pages: readonly (readonly string[])[], layoutShapes: readonly string[] = []): DeckDescription {
  return {
    slides: pages.map((shapes) => ({ shapes, rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }] })),
    layouts: [{ shapes: layoutShapes, background: `<p:bg><p:bgPr>${solidFillXml("FFFFFF")}</p:bgPr></p:bg>` }],
    parts: { "ppt/media/image1.png": TINY_PNG },
  };
}

/** Glyphs that reach from the baseline up to 0.7 em, over their whole advance. */
export class InkedMetrics extends HeuristicMetrics {
  runInkBounds(words: string, style: TextRunStyle) {
    return {
      x0: 0,
      x1: this.measure(words, style),
      y0: -0.7 * style.fontSizePx,
      y1: 0,
      baselineDeltaPx: 0,
      epsilonPx: 1,
    };
  }
}

export function rendered({ deck }: OpenedPptx, metrics?: TextMetrics): RenderSlide[] {
  return deck.slides.map((slide) =>
    buildRenderSlide(slide, deck.size, { fitWidthPx: 1280, metrics, media: (path) => path }),
  );
}

export async function pagesOf(...pages: (readonly string[])[]): Promise<RenderSlide[]> {
  return rendered(await openPptx(buildDeck(deckOf(pages))));
}

export async function pageOf(
  shapes: readonly string[],
  { layout, metrics }: { layout?: readonly string[]; metrics?: TextMetrics } = {},
): Promise<RenderSlide> {
  const [page] = rendered(await openPptx(buildDeck(deckOf([shapes], layout))), metrics);
  if (!page) throw new Error("no page");
  return page;
}
