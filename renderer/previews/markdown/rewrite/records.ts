/** Offsets into a file count UTF-8 bytes; offsets into a text count UTF-16 units. */
import type { UnitKind } from "../../../../shared/reports/index.ts";

export interface ByteSpan {
  readonly startByte: number;
  /** Exclusive. */
  readonly endByte: number;
}

export type InlineFormat = "strong" | "emphasis" | "strikethrough" | "link";

/** A piece of visible text. */
export interface SourceSlot extends ByteSpan {
  readonly slotId: string;
  readonly unitId: string;
  readonly kind: "text" | "soft_break";
  readonly text: string;
  /** Outermost first. */
  readonly formats: readonly InlineFormat[];
  /** For each position in `text`; nothing inside a character. */
  readonly utf16BoundaryToUtf8Byte: readonly (number | undefined)[];
}

/** What a rewrite must not cut. */
export interface ProtectedAnchor extends ByteSpan {
  readonly kind: "syntax" | "citation" | "inference" | "link_destination" | "hard_break" | "inline_code" | "image";
  readonly unitId: string;
  readonly visibleText?: string;
}

/** A block. A list item's span takes in the lists below it, whose items are units of their own. */
export interface SourceUnit extends ByteSpan {
  readonly unitId: string;
  readonly kind: UnitKind;
  readonly listDepth: number | undefined;
  readonly slots: SourceSlot[];
  readonly protectedAnchors: ProtectedAnchor[];
}

export interface ReportSourceMap {
  readonly source: string;
  /** The byte at each position of `source`. */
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

/** Nothing for a node that was generated. */
export function spanOf({ position }: Placed, boundaries: Uint32Array): ByteSpan | undefined {
  const [startByte, endByte] = [boundaries[position?.start.offset ?? -1], boundaries[position?.end.offset ?? -1]];
  return startByte === undefined || endByte === undefined ? undefined : { startByte, endByte };
}

export const overlaps = (one: ByteSpan, other: ByteSpan) =>
  one.startByte < other.endByte && other.startByte < one.endByte;
export const covers = (outer: ByteSpan, inner: ByteSpan) =>
  outer.startByte <= inner.startByte && inner.endByte <= outer.endByte;

/** Where in a slot's text a span starts and ends. It is rounded inwards, to whole characters. */
export function textRangeOf(
  { utf16BoundaryToUtf8Byte: bytes }: SourceSlot,
  span: ByteSpan,
): [from: number, to: number] {
  return [
    bytes.findIndex((byte) => byte !== undefined && byte >= span.startByte),
    bytes.findLastIndex((byte) => byte !== undefined && byte <= span.endByte),
  ];
}
