/** Offsets in a file count UTF-8 bytes, and offsets in a text count UTF-16 units. */
import type { UnitKind } from "../../../../shared/reports/index.ts";

export interface ByteSpan {
  readonly startByte: number;
  /** The end, exclusive. */
  readonly endByte: number;
}

export type InlineFormat = "strong" | "emphasis" | "strikethrough" | "link";

/** A part of the visible text. */
export interface SourceSlot extends ByteSpan {
  readonly slotId: string;
  readonly unitId: string;
  readonly kind: "text" | "soft_break";
  readonly text: string;
  /** The formats, the outermost first. */
  readonly formats: readonly InlineFormat[];
  /** The byte for each position in `text`. Undefined within a character. */
  readonly utf16BoundaryToUtf8Byte: readonly (number | undefined)[];
}

/** An element that a rewrite must not cut. */
export interface ProtectedAnchor extends ByteSpan {
  readonly kind: "syntax" | "citation" | "inference" | "link_destination" | "hard_break" | "inline_code" | "image";
  readonly unitId: string;
  readonly visibleText?: string;
}

/** A block. The range of a list item includes the lists below it, whose items are also units. */
export interface SourceUnit extends ByteSpan {
  readonly unitId: string;
  readonly kind: UnitKind;
  readonly listDepth: number | undefined;
  readonly slots: SourceSlot[];
  readonly protectedAnchors: ProtectedAnchor[];
}

export interface ReportSourceMap {
  readonly source: string;
  /** The byte for each position in `source`. */
  readonly boundaries: Uint32Array;
  readonly units: readonly SourceUnit[];
  readonly slots: readonly SourceSlot[];
  readonly protectedAnchors: readonly ProtectedAnchor[];
  readonly unsupportedRegions: readonly ByteSpan[];
}

export function byteBoundaries(source: string): Uint32Array {
  const boundaries = new Uint32Array(source.length + 1);
  for (let at = 0, byte = 0; at < source.length; at++) {
    const unit = source.charCodeAt(at);
    const isHalfOfPair = unit >= 0xd800 && unit <= 0xdfff;
    byte += unit < 0x80 ? 1 : unit < 0x800 || isHalfOfPair ? 2 : 3;
    boundaries[at + 1] = byte;
  }
  return boundaries;
}

interface Placed {
  readonly position?: { readonly start: { readonly offset?: number }; readonly end: { readonly offset?: number } };
}

/** Undefined for a generated node. */
export function spanOf({ position }: Placed, boundaries: Uint32Array): ByteSpan | undefined {
  const [startByte, endByte] = [boundaries[position?.start.offset ?? -1], boundaries[position?.end.offset ?? -1]];
  return startByte === undefined || endByte === undefined ? undefined : { startByte, endByte };
}

export const overlaps = (one: ByteSpan, other: ByteSpan) =>
  one.startByte < other.endByte && other.startByte < one.endByte;
export const covers = (outer: ByteSpan, inner: ByteSpan) =>
  outer.startByte <= inner.startByte && inner.endByte <= outer.endByte;

/** The part of a slot's text that a range covers, reduced to whole characters. */
export function textRangeOf(
  { utf16BoundaryToUtf8Byte: bytes }: SourceSlot,
  span: ByteSpan,
): [from: number, to: number] {
  return [
    bytes.findIndex((byte) => byte !== undefined && byte >= span.startByte),
    bytes.findLastIndex((byte) => byte !== undefined && byte <= span.endByte),
  ];
}
