/** Determines which ranges of a report can be rewritten, and their visible text. */
import type { MappedSelection } from "../../../../shared/reports/index.ts";
import {
  type ByteSpan,
  covers,
  overlaps,
  type ProtectedAnchor,
  type ReportSourceMap,
  type SourceUnit,
  textRangeOf,
} from "./records.ts";

function isRewritableSelection(map: ReportSourceMap, units: readonly SourceUnit[], span: ByteSpan): boolean {
  const anchors = units.flatMap(({ protectedAnchors }) => protectedAnchors);
  const isHarmed = (anchor: ProtectedAnchor) =>
    overlaps(anchor, span) && anchor.kind !== "syntax" && !(anchor.kind === "citation" && covers(span, anchor));
  return (
    new Set(units.flatMap(({ listDepth }) => listDepth ?? [])).size <= 1 &&
    !map.unsupportedRegions.some((region) => overlaps(region, span)) &&
    // If a conclusion has a graph, the graph refers to the whole block.
    !anchors.some((anchor) => anchor.kind === "inference" || isHarmed(anchor))
  );
}

function selectedTextOf({ slots, protectedAnchors }: SourceUnit, span: ByteSpan): string {
  const words = slots
    .filter((slot) => overlaps(slot, span))
    .map((slot) => ({ ...slot, visibleText: slot.text.slice(...textRangeOf(slot, span)) }));
  const citations = protectedAnchors.filter((anchor) => anchor.kind === "citation" && covers(span, anchor));
  return [...words, ...citations]
    .sort((one, other) => one.startByte - other.startByte)
    .map(({ visibleText }) => visibleText)
    .join("");
}

const withoutBlanks = (text: string) => text.replace(/\s/g, "");

/** `shownText` is the text that the person has selected on the page. Undefined if the range has a different text. */
export function passageAt(map: ReportSourceMap, span: ByteSpan, shownText: string): MappedSelection | undefined {
  const touches = (piece: ByteSpan) => overlaps(piece, span);
  const units = map.units.filter((unit) => unit.slots.some(touches) || unit.protectedAnchors.some(touches));
  const hasWords = units.some(({ slots }) => slots.some((slot) => slot.kind === "text" && touches(slot)));
  if (!hasWords || !isRewritableSelection(map, units, span)) return undefined;
  const selectedText = units.map((unit) => selectedTextOf(unit, span)).join("\n");
  if (!selectedText.trim() || withoutBlanks(selectedText) !== withoutBlanks(shownText)) return undefined;
  return { protocolVersion: 2, startByte: span.startByte, endByte: span.endByte, selectedText };
}
