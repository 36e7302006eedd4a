/** Manages the records of reports with which a person can have a selected passage revised. */
import { randomUUID } from "node:crypto";
import {
  type HighlightRange,
  MAX_HIGHLIGHT_RANGES,
  parseReportProvenance,
  sourceDigest,
  type UnitKind,
} from "../../shared/reports/index.ts";

function kindOfLine(line: string, above: UnitKind, followsBlank: boolean): UnitKind {
  const content = line.replace(/^( {0,3}> ?)+/, "");
  if (/^ {0,3}#{1,6}\s/.test(content)) return "heading";
  if (/^\s*([-+*]|\d{1,9}[.)])\s/.test(content)) return "list_item";
  return above === "list_item" && (!followsBlank || /^(\t| {2})/.test(content)) ? "list_item" : "paragraph";
}

/** The ranges of bytes from `start` to `end`, divided where the kind of block changes. */
export function highlightRanges(source: string, start: number, end: number): HighlightRange[] {
  const ranges: HighlightRange[] = [];
  let unitType: UnitKind = "paragraph";
  let followsBlank = true;
  let at = 0;
  for (const line of source.split("\n")) {
    const isBlank = /^[\s>]*$/.test(line);
    const lineEnd = at + Buffer.byteLength(line);
    const [startByte, endByte] = [Math.max(start, at), Math.min(end, lineEnd)];
    if (!isBlank) unitType = kindOfLine(line, unitType, followsBlank);
    if (!isBlank && startByte < endByte) {
      const continued = ranges.at(-1)?.unitType === unitType ? ranges.pop() : undefined;
      ranges.push({ startByte: continued?.startByte ?? startByte, endByte, unitType });
    }
    followsBlank = isBlank;
    at = lineEnd + 1;
  }
  return ranges.slice(0, MAX_HIGHLIGHT_RANGES);
}

/** The record that follows `earlier`. Undefined if that already has this text. */
export function nextProvenance(
  earlier: string,
  source: string,
  rewritten?: readonly HighlightRange[],
): string | undefined {
  const known = parseReportProvenance(earlier);
  const digest = sourceDigest(source);
  if (!rewritten && known?.contentSha256 === digest) return undefined;
  const revisionId = `rev_${randomUUID()}`;
  return JSON.stringify({
    document_id: known?.documentId ?? `doc_${randomUUID()}`,
    revision_id: revisionId,
    content_sha256: digest,
    rewrite_highlights: rewritten && {
      revision_id: revisionId,
      offset_unit: "utf8_byte",
      ranges: rewritten.map((one) => ({ start_byte: one.startByte, end_byte: one.endByte, unit_type: one.unitType })),
    },
  });
}
