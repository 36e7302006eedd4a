/** Marks the rendered elements with the corresponding parts of the source map. */
import type { Element, ElementContent, Root, Text } from "hast";
import { groupBy } from "../../../../shared/index.ts";
import type { HighlightRange, UnitKind } from "../../../../shared/reports/index.ts";
import {
  type ByteSpan,
  covers,
  type InlineFormat,
  overlaps,
  type ProtectedAnchor,
  type ReportSourceMap,
  type SourceSlot,
  type SourceUnit,
  spanOf,
  textRangeOf,
} from "./records.ts";

interface Tables {
  readonly boundaries: Uint32Array;
  readonly unitsBySpan: ReadonlyMap<string, SourceUnit>;
  readonly anchorsBySpan: ReadonlyMap<string, ProtectedAnchor>;
  readonly highlightsByUnit: ReadonlyMap<UnitKind, readonly HighlightRange[]>;
}

interface UnitContext {
  readonly unit: SourceUnit;
  readonly textSlots: readonly SourceSlot[];
  nextText: number;
  /** The text differs from the source map, so later positions are not reliable. */
  blocked: boolean;
}

const FORMATS: Partial<Record<string, InlineFormat>> = {
  strong: "strong",
  em: "emphasis",
  del: "strikethrough",
  a: "link",
};

const keyOf = (span: ByteSpan | undefined) => `${span?.startByte}:${span?.endByte}`;

function indexReportSourceMap(map: ReportSourceMap, highlights: readonly HighlightRange[]): Tables {
  return {
    boundaries: map.boundaries,
    unitsBySpan: new Map(map.units.map((unit) => [keyOf(unit), unit])),
    anchorsBySpan: new Map(map.protectedAnchors.map((anchor) => [keyOf(anchor), anchor])),
    highlightsByUnit: groupBy(highlights, ({ unitType }) => unitType),
  };
}

function claimTextSlots(
  context: UnitContext,
  { value }: Text,
  formats: readonly InlineFormat[],
  span?: ByteSpan,
): SourceSlot[] {
  if (context.blocked) return [];
  const taken: SourceSlot[] = [];
  let text = "";
  while (text.length < value.length) {
    const slot = context.textSlots[context.nextText + taken.length];
    if (!slot || slot.formats.join() !== formats.join() || (span && !covers(span, slot))) break;
    taken.push(slot);
    text += slot.text;
  }
  context.blocked = text !== value;
  context.nextText += taken.length;
  return context.blocked ? [] : taken;
}

function splitSlotHighlights(slot: SourceSlot, ranges: readonly HighlightRange[] = []): ElementContent[] {
  const pieces: ElementContent[] = [];
  const words = (from: number, to?: number): Text => ({ type: "text", value: slot.text.slice(from, to) });
  let done = 0;
  for (const range of ranges.filter((one) => overlaps(one, slot))) {
    const [from, to] = textRangeOf(slot, range);
    if (from < done || from >= to) continue;
    const properties = { className: ["deepresearch-rewrite-highlight"] };
    pieces.push(words(done, from), { type: "element", tagName: "mark", properties, children: [words(from, to)] });
    done = to;
  }
  return [...pieces, words(done)].filter((piece) => piece.type !== "text" || piece.value);
}

function annotateText(
  text: Text,
  tables: Tables,
  context: UnitContext,
  formats: readonly InlineFormat[],
): ElementContent[] {
  // The renderer adds these texts after line breaks, around blocks, and after the checkboxes of tasks.
  if (!text.position && /^[\n ]$/.test(text.value)) return [text];
  const slots = claimTextSlots(context, text, formats, spanOf(text, tables.boundaries));
  if (slots.length === 0) return [text];
  return slots.map((slot) => ({
    type: "element",
    tagName: "span",
    properties: { dataDeepresearchSlotId: slot.slotId },
    children: splitSlotHighlights(slot, tables.highlightsByUnit.get(context.unit.kind)),
  }));
}

function annotateReportElement(
  element: Element,
  tables: Tables,
  outer: UnitContext | undefined,
  formats: readonly InlineFormat[],
): void {
  const key = keyOf(spanOf(element, tables.boundaries));
  const isBlock = /^(h[1-6]|p|li)$/.test(element.tagName);
  const unit = isBlock ? tables.unitsBySpan.get(key) : undefined;
  const anchor = isBlock ? undefined : tables.anchorsBySpan.get(key);
  if (anchor) {
    element.properties.dataDeepresearchProtectedKind = anchor.kind;
    element.properties.dataDeepresearchProtectedStartByte = anchor.startByte;
    element.properties.dataDeepresearchProtectedEndByte = anchor.endByte;
    return;
  }
  const inherited = /^(li|blockquote|pre|table)$/.test(element.tagName) ? undefined : outer;
  const context = unit
    ? { unit, textSlots: unit.slots.filter(({ kind }) => kind === "text"), nextText: 0, blocked: false }
    : inherited;
  const own = FORMATS[element.tagName];
  const inner = own ? [...formats, own] : formats;
  element.children = element.children.flatMap((child) => {
    if (child.type === "element") annotateReportElement(child, tables, context, inner);
    return child.type === "text" && context ? annotateText(child, tables, context, inner) : child;
  });
}

/** Annotates the tree in place. The ranges that the last rewrite changed are highlighted. */
export function annotateReport(tree: Root, map: ReportSourceMap, highlights: readonly HighlightRange[]): void {
  const tables = indexReportSourceMap(map, highlights);
  for (const child of tree.children) if (child.type === "element") annotateReportElement(child, tables, undefined, []);
}
