/** Builds a placed content block from rectangles and text boxes in the page's style. */

import { type BlockRegion, DEFAULT_TITLE_PT, type PageStyle } from "../../analysis/index.ts";
import type { ParagraphModel } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import { type BlockOf, cardColumns, type PlainBlock, type TextBlockRole } from "./content-block.ts";
import {
  BLOCK_INSET,
  type BlockContext,
  cardOps,
  DEFAULT_DETAIL_PT,
  paragraph,
  rectOp,
  type TextLook,
  textOp,
} from "./region-ops.ts";

const GUTTER = 0.016;
const MIN_INSET_SIZE = 0.05;
const CALLOUT_BAR_WIDTH = 0.006;
const DEFAULT_BODY_PT = 14;
/** The share of a cell's height that its upper text takes. */
const KPI_VALUE_SHARE = 0.52;
const CARD_TITLE_SHARE = 0.34;

const LEFT = { align: "left" } as const;
const CENTERED = { align: "center" } as const;

/** A cell of a grid: a heading above, further paragraphs below. */
type Tile = readonly [head: ParagraphModel, ...rest: ParagraphModel[]];

export function buildContentBlockOps(ctx: BlockContext, block: PlainBlock): OpRecord[] {
  switch (block.kind) {
    case "text":
      return textOps(ctx, block);
    case "bullets":
      return bulletsOps(ctx, block);
    case "callout":
      return calloutOps(ctx, block);
    case "kpi":
      return tileOps(ctx, kpiTiles(ctx.style, block), block.items.length, KPI_VALUE_SHARE);
    case "cards":
      return tileOps(ctx, cardTiles(ctx.style, block), cardColumns(block), CARD_TITLE_SHARE);
  }
}

function titlePt({ title }: PageStyle): number {
  return title?.fontSize ?? DEFAULT_TITLE_PT;
}

function roleType(style: PageStyle, role: TextBlockRole): TextLook & { fontSize: number } {
  const { title, subtitle, heading, detail, dominantText } = style;
  switch (role) {
    case "title":
      return { fontSize: titlePt(style), color: title?.color };
    case "subtitle":
      return {
        fontSize: subtitle?.fontSize ?? Math.round(titlePt(style) * 0.6),
        color: subtitle?.color ?? title?.color,
      };
    case "note":
      return { fontSize: detail?.fontSize ?? DEFAULT_DETAIL_PT, color: detail?.color };
    case "body":
      return {
        fontSize: heading?.fontSize ?? dominantText?.fontSize ?? DEFAULT_BODY_PT,
        color: heading?.color ?? dominantText?.color,
      };
  }
}

function inset({ x, y, w, h }: BlockRegion): BlockRegion {
  const shrunk = (size: number) => Math.max(MIN_INSET_SIZE, size - 2 * BLOCK_INSET);
  return { x: x + BLOCK_INSET, y: y + BLOCK_INSET, w: shrunk(w), h: shrunk(h) };
}

function textOps(ctx: BlockContext, { text, role = "body" }: BlockOf<"text">): OpRecord[] {
  const { region, style } = ctx;
  const isTitle = role === "title";
  const line = paragraph(text, { ...roleType(style, role), bold: isTitle }, { align: style.title?.align ?? "left" });
  return [textOp(ctx, isTitle ? region : inset(region), line)];
}

function bulletsOps(ctx: BlockContext, { items, numbered }: BlockOf<"bullets">): OpRecord[] {
  const { region, style } = ctx;
  const mark = numbered ? ({ type: "number" } as const) : ({ type: "char", char: "•" } as const);
  const format = { ...LEFT, bullet: { ...mark, color: style.accent }, spaceAfterPct: 60 };
  return [textOp(ctx, inset(region), ...items.map((item) => paragraph(item, roleType(style, "body"), format)))];
}

function calloutOps(ctx: BlockContext, { text }: BlockOf<"callout">): OpRecord[] {
  const { region, style } = ctx;
  const indent = CALLOUT_BAR_WIDTH + BLOCK_INSET;
  const line = paragraph(text, { ...roleType(style, "body"), bold: true }, LEFT);
  return [
    rectOp(ctx, { ...region, w: CALLOUT_BAR_WIDTH }, style.accent),
    textOp(ctx, { ...region, x: region.x + indent, w: region.w - indent }, line),
  ];
}

function kpiTiles(style: PageStyle, { items }: BlockOf<"kpi">): Tile[] {
  const valueLook = { fontSize: Math.round(titlePt(style) * 1.35), color: style.accent, bold: true };
  const labelLook = roleType(style, "note");
  const noteLook = { ...labelLook, fontSize: Math.max(7, labelLook.fontSize - 1) };
  return items.map(({ value, label, note }) => [
    paragraph(value, valueLook, CENTERED),
    paragraph(label, labelLook, CENTERED),
    ...(note ? [paragraph(note, noteLook, CENTERED)] : []),
  ]);
}

function cardTiles(style: PageStyle, { items }: BlockOf<"cards">): Tile[] {
  const { heading, detail } = style;
  const titleLook = {
    fontSize: heading?.fontSize ?? Math.round(titlePt(style) * 0.55),
    color: heading?.color,
    bold: true,
  };
  const bodyLook = { fontSize: detail?.fontSize ?? Math.max(8, titleLook.fontSize - 2), color: detail?.color };
  return items.map(({ title, body }) => [
    paragraph(title, titleLook, LEFT),
    paragraph(body, bodyLook, { ...LEFT, lineHeight: 115 }),
  ]);
}

/** Arranges tiles in equal cells, row by row. A last row that isn't full is left-aligned. */
function tileOps(ctx: BlockContext, tiles: readonly Tile[], columns: number, headShare: number): OpRecord[] {
  const { region } = ctx;
  const divided = (extent: number, count: number) => (extent - GUTTER * (count - 1)) / count;
  const [w, h] = [divided(region.w, columns), divided(region.h, Math.ceil(tiles.length / columns))];
  return tiles.flatMap(([head, ...rest], index) => {
    const cell = {
      x: region.x + (index % columns) * (w + GUTTER),
      y: region.y + Math.floor(index / columns) * (h + GUTTER),
      w,
      h,
    };
    const body = inset(cell);
    const headHeight = body.h * headShare;
    return [
      ...cardOps(ctx, cell),
      textOp(ctx, { ...body, h: headHeight }, head),
      textOp(ctx, { ...body, y: body.y + headHeight, h: body.h - headHeight }, ...rest),
    ];
  });
}
