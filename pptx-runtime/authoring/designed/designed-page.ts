/**
 * Composes one planned page on a template pack that describes the looks of its content. Titles go into the page's
 * placeholders; everything else shares the room below.
 */
import { normalizeOpUnits } from "../../agent-ops/index.ts";
import type { SlideSize } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { PxRect } from "../../render/index.ts";
import type { BlockOf, ContentBlock, DeckPlanPage } from "../blocks/content-block.ts";
import { cardsPiece, stepsPiece, timelinePiece } from "./cards.ts";
import { chartPiece, tablePiece } from "./data.ts";
import { box, type Sheet } from "./drawing.ts";
import { figuresPiece } from "./figures.ts";
import { type PackLook, paletteOf } from "./palette.ts";
import { GAP, minHeight, type Piece, stacked } from "./piece.ts";
import { calloutPiece, pointsPiece, textPiece } from "./points.ts";
import { DESIGN_SIZE, type PageSlot } from "./slots.ts";
import { heightOf, largestFit, titleLines } from "./type-fit.ts";

interface DesignedPageRequest {
  readonly slideIndex: number;
  readonly page: DeckPlanPage;
  /** The page's type in the plan. */
  readonly cell: number | undefined;
  readonly slots: readonly PageSlot[];
  /** The region for content, in px of 1280 × 720. */
  readonly region: PxRect;
  readonly look: PackLook;
  readonly deckTitle: string;
  /** The section's number, on its first page. */
  readonly number?: string;
}

export interface DesignedPage extends Content {
  /** The role whose template page the new page is made from. */
  readonly standsOn: string;
  readonly isUntitled: boolean;
}

interface Content {
  readonly ops: OpRecord[];
  /** Whether the content doesn't fit even in small type. */
  readonly isCrowded: boolean;
  /** The indexes in the plan of blocks that the page has no place for. */
  readonly dropped: readonly number[];
}

/** The roles of pages that have placeholders for a few lines, and no room for more. */
const OPENINGS: ReadonlySet<string> = new Set(["cover", "section", "closing"]);
/** Page types whose cards are steps or events, and not peers. */
const STEPS_CELL = 7;
const TIMELINE_CELL = 8;
const SOURCE = { size: 15, height: 24 };
/** The factors by which a placeholder's text may shrink, and by how much it may exceed the placeholder's height. */
const SHRINKING = [1, 0.94, 0.88, 0.82, 0.76, 0.7, 0.64];
const SLOT_LEEWAY = 1.04;
const MIN_SIZE_IN_PLACES = 18;
const LIST_GAP = 8;
/** In ems: the distance from a list's number to its text. */
const NUMBER_EMS = 1.3;
/** A chart's share of the width, beside remarks. */
const DATA_SHARE = 0.64;
const COLUMN_GAP = 40;
/** A table with more columns needs the whole width. */
const NARROW_TABLE = 3;
const MIN_COLUMNS_WIDTH = 700;

type TextBlock = BlockOf<"text">;
type Numbered = readonly [index: number, block: ContentBlock];

/** Tells whether a cover, section or closing page holds all of its text in type that can be read from afar. */
export function holdsAll({ slots, page }: Pick<DesignedPageRequest, "slots" | "page">): boolean {
  const places = new Map<PageSlot, readonly string[]>();
  const blocks = [...page.blocks.entries()].filter(([, block]) => !isText(block, "title") && !isText(block, undefined));
  const { dropped } = fillOpening({ slots }, blocks, places);
  return (
    dropped.length === 0 &&
    [...places].every(([slot, texts]) => {
      const size = fittingSize(slot, texts);
      return size >= MIN_SIZE_IN_PLACES && fits(slot, texts, size);
    })
  );
}

export function designedPage(request: DesignedPageRequest, size: SlideSize): DesignedPage {
  const { slideIndex, page, slots, look } = request;
  const sheet: Sheet = { slideIndex, palette: paletteOf(look) };
  const blocks = [...page.blocks.entries()];
  const title = blocks.find(([, block]) => block.kind === "text" && (block.role ?? "title") === "title");
  const titleText = title?.[1].kind === "text" ? title[1].text : "";
  const rest = blocks.filter((block) => block !== title);
  const places = new Map<PageSlot, readonly string[]>();
  const titleSlot = slots.find(({ type }) => type === "title");
  if (titleSlot && titleText) places.set(titleSlot, [titleText]);
  const content = OPENINGS.has(page.role)
    ? fillOpening(request, rest, places)
    : arrange(sheet, request, rest, titleText);
  for (const slot of slots) if (slot.type === "footer" && request.deckTitle) places.set(slot, [request.deckTitle]);

  const numbered = new Set(
    rest.flatMap(([, block]) => (block.kind === "bullets" && block.numbered ? block.items : [])),
  );
  const factor = size.cx / DESIGN_SIZE.w;
  const slotOps = slots.flatMap((slot) => {
    const op = slotOp(slideIndex, slot, places.get(slot), numbered);
    const bulletHangEmu = Math.round(NUMBER_EMS * slot.size * factor);
    const isNumbered = slot.type === "text" && places.get(slot)?.some((text) => numbered.has(text));
    return isNumbered ? [op, { op: "setParagraphFormat", target: op.target, format: { bulletHangEmu } }] : op;
  });
  const canvas = { w: DESIGN_SIZE.w, h: DESIGN_SIZE.h, factor };
  const ops = normalizeOpUnits([...slotOps, ...content.ops], "px", canvas);
  return { ...content, ops, isUntitled: titleText === "", standsOn: page.role };
}

function isText(block: ContentBlock, role: TextBlock["role"]): block is TextBlock {
  return block.kind === "text" && block.role === role;
}

function slotLines({ type, frame }: PageSlot, texts: readonly string[], fontSize: number) {
  return texts.map((text) => ({
    text: type === "footer" ? text : titleLines(text, fontSize, frame.w).join("\n"),
    size: fontSize,
    isBold: true,
    before: texts.length > 1 ? LIST_GAP : 0,
  }));
}

function fits(slot: PageSlot, texts: readonly string[], fontSize: number): boolean {
  return heightOf(slotLines(slot, texts, fontSize), slot.frame.w) <= slot.frame.h * SLOT_LEEWAY;
}

/** The largest size at which the texts fit a placeholder, or the smallest one if none fits. */
function fittingSize(slot: PageSlot, texts: readonly string[]): number {
  const sizes = SHRINKING.map((share) => Math.round(share * slot.size)) as [number, ...number[]];
  return largestFit(sizes, (size) => fits(slot, texts, size));
}

/** Fills a placeholder, or deletes it: an empty one would show its prompt. */
function slotOp(
  slideIndex: number,
  slot: PageSlot,
  texts: readonly string[] | undefined,
  numbered: ReadonlySet<string>,
): OpRecord {
  const target = { slide: slideIndex, el: slot.id };
  if (!texts) return { op: "deleteElement", target };
  const fontSize = fittingSize(slot, texts);
  return {
    op: "setText",
    target,
    paragraphs: slotLines(slot, texts, fontSize).map(({ text, before }, at) => ({
      runs: [{ text, ...(fontSize < slot.size && { fontSize }) }],
      ...(slot.type === "text" && numbered.has(texts[at] ?? "") && { bullet: "number" }),
      ...(before > 0 && { spaceBeforePt: before * 0.75 }),
    })),
  };
}

function fillOpening(
  { slots, number }: Pick<DesignedPageRequest, "slots" | "number">,
  blocks: readonly Numbered[],
  places: Map<PageSlot, readonly string[]>,
): Content {
  const free = slots.filter(({ type }) => type === "text");
  // A single placeholder is for text, and not for the section's number.
  const numberSlot = number === undefined || free.length < 2 ? undefined : free.pop();
  if (numberSlot && number) places.set(numberSlot, [number]);
  const [only] = free.length === 1 ? free : [];
  const dropped = blocks.flatMap(([index, block]) => {
    const texts = linesOf(block);
    const slot = only ?? (isText(block, "note") && free.length > 1 ? free.pop() : free.shift());
    if (!texts || !slot) return [index];
    places.set(slot, [...(places.get(slot) ?? []), ...texts]);
    return [];
  });
  return { ops: [], isCrowded: false, dropped };
}

function linesOf(block: ContentBlock): readonly string[] | undefined {
  if (block.kind === "text" || block.kind === "callout") return [block.text];
  return block.kind === "bullets" ? block.items : undefined;
}

function arrange(
  sheet: Sheet,
  { region, cell }: DesignedPageRequest,
  numbered: readonly Numbered[],
  title: string,
): Content {
  const blocks = numbered.map(([, block]) => block);
  const sources = blocks.filter((block) => isText(block, "note"));
  const leads = blocks.filter((block) => isText(block, "subtitle"));
  const closings = blocks.filter(({ kind }) => kind === "callout");
  const mains = blocks.filter((block) => ![...sources, ...leads, ...closings].includes(block));
  const source = sources.length > 0 ? SOURCE.height : 0;
  const room = { ...region, h: region.h - source - (source && GAP / 2) };

  const [data] = mains.filter(
    (block) => block.kind === "chart" || (block.kind === "table" && block.headers.length <= NARROW_TABLE),
  );
  const remarks = mains.filter((block) => block !== data);
  const isSplit = data !== undefined && remarks.length > 0 && region.w >= MIN_COLUMNS_WIDTH;
  const pieceOf = (block: ContentBlock, width: number) =>
    piece(sheet, block, width, { cell, title, isAlone: mains.length === 1 && block === mains[0] });
  const rows = [
    ...leads.map((block) => pieceOf(block, room.w)),
    ...(isSplit ? [beside(pieceOf, data, remarks, room.w)] : mains.map((block) => pieceOf(block, room.w))),
    ...closings.map((block) => pieceOf(block, room.w)),
  ];
  const sourceText = {
    text: sources.map(({ text }) => text).join("　"),
    size: SOURCE.size,
    color: sheet.palette.quiet,
  };
  const place = { ...region, y: region.y + region.h - SOURCE.height, h: SOURCE.height };
  return {
    ops: [...stacked(rows, room), ...(source ? [box(sheet, place, [sourceText], { anchor: "b" })] : [])],
    isCrowded: minHeight(rows) > room.h,
    dropped: [],
  };
}

/** Places a chart or a table beside the remarks on it. */
function beside(
  pieceOf: (block: ContentBlock, width: number) => Piece,
  data: ContentBlock,
  remarks: readonly ContentBlock[],
  width: number,
): Piece {
  const wide = Math.round((width - COLUMN_GAP) * DATA_SHARE);
  const narrow = width - COLUMN_GAP - wide;
  const shown = pieceOf(data, wide);
  const pieces = remarks.map((block) => pieceOf(block, narrow));
  const least = minHeight(pieces);
  return {
    least: Math.max(shown.least, least),
    ideal: Math.max(shown.ideal, least),
    most: shown.most,
    draw: (room) => [
      ...shown.draw({ ...room, w: wide }),
      ...stacked(pieces, { ...room, x: room.x + wide + COLUMN_GAP, w: narrow }),
    ],
  };
}

interface Setting {
  readonly cell: number | undefined;
  readonly title: string;
  /** Whether the block is the page's only content, except for a conclusion below it. */
  readonly isAlone: boolean;
}

function piece(sheet: Sheet, block: ContentBlock, width: number, { cell, title, isAlone }: Setting): Piece {
  switch (block.kind) {
    case "text":
      return textPiece(sheet, block.text, width, isAlone);
    case "bullets":
      return pointsPiece(sheet, block, width, isAlone);
    case "callout":
      return calloutPiece(sheet, block, width);
    case "kpi":
      return figuresPiece(sheet, block, width, isAlone);
    case "chart":
      return chartPiece(sheet, block, title);
    case "table":
      return tablePiece(sheet, block);
    case "cards":
      if (cell === STEPS_CELL) return stepsPiece(sheet, block, width, isAlone);
      return cell === TIMELINE_CELL ? timelinePiece(sheet, block, width) : cardsPiece(sheet, block, width, isAlone);
  }
}
