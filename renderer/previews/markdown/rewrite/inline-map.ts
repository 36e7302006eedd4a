/** Maps the inline syntax of a block to slots and anchors. */
import type { Link, Parent, PhrasingContent, Text } from "mdast";
import { decodeString } from "micromark-util-decode-string";
import { INFERENCE_PREFIX, labelOf } from "../citations/links.ts";
import {
  type ByteSpan,
  type InlineFormat,
  type ProtectedAnchor,
  type SourceSlot,
  type SourceUnit,
  spanOf,
} from "./records.ts";

/** An error whose message is a code. The block in which it occurs can't be rewritten. */
export class SourceMapError extends Error {}

interface Mapping {
  readonly source: string;
  readonly boundaries: Uint32Array;
  readonly unit: SourceUnit;
}

type Formats = readonly InlineFormat[];

/** A line break within a paragraph, with the invisible spaces and quote marks around it. */
const SOFT_BREAK = /[ \t]*(\r\n|\r|\n)[ \t>]*/y;
const ESCAPE_OR_REFERENCE = /\\[!-/:-@[-`{-~]|&(#\d{1,7}|#x[\da-f]{1,6}|[\da-z]{1,31});/iy;
const CITATION = /^\[\\?\[(\d+)\\?\]\]\(\s*(?:<(.*?)>|(\S*))(?:\s+["'(].*)?\s*\)$/s;

function matchAt(pattern: RegExp, text: string, at: number) {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

function placed({ boundaries }: Mapping, node: PhrasingContent): ByteSpan {
  const span = spanOf(node, boundaries);
  if (!span) throw new SourceMapError(`ambiguous_${node.type}`);
  return span;
}

const rawOf = ({ source }: Mapping, { position }: PhrasingContent) =>
  source.slice(position?.start.offset, position?.end.offset);

function protect({ unit }: Mapping, kind: ProtectedAnchor["kind"], span: ByteSpan, visibleText?: string): void {
  unit.protectedAnchors.push({ kind, ...span, unitId: unit.unitId, visibleText });
}

/** The next visible character, and how it is written in the file. */
function characterAt(raw: string, at: number): { written: string; shown: string } {
  const written = matchAt(ESCAPE_OR_REFERENCE, raw, at)?.[0];
  const shown = written && decodeString(written);
  if (written && shown && shown !== written) return { written, shown };
  const [itself = ""] = raw.slice(at, at + 2);
  return { written: itself, shown: itself };
}

function mapTextNode(mapping: Mapping, node: Text, formats: Formats): void {
  const { unitId, slots } = mapping.unit;
  const raw = rawOf(mapping, node);
  const byteAt = (at: number) => mapping.boundaries[(node.position?.start.offset ?? 0) + at] ?? 0;
  function addSlot(kind: SourceSlot["kind"], text: string, bytes: (number | undefined)[]) {
    const span = { startByte: bytes[0] ?? 0, endByte: bytes.at(-1) ?? 0 };
    if (text)
      slots.push({
        slotId: `${unitId}:${slots.length}`,
        unitId,
        kind,
        ...span,
        text,
        formats,
        utf16BoundaryToUtf8Byte: bytes,
      });
  }
  let walked = "";
  let text = "";
  let bytes: (number | undefined)[] = [byteAt(0)];
  for (let at = 0; at < raw.length; ) {
    const isAtLineEnd = /[\r\n]/.test(node.value.charAt(walked.length));
    const softBreak = isAtLineEnd && matchAt(SOFT_BREAK, raw, at);
    if (softBreak) {
      addSlot("text", text, bytes);
      addSlot("soft_break", " ", [byteAt(at), byteAt(at + softBreak[0].length)]);
      at += softBreak[0].length;
      walked += softBreak[1];
      [text, bytes] = ["", [byteAt(at)]];
    } else {
      const { written, shown } = characterAt(raw, at);
      at += written.length;
      walked += shown;
      text += shown;
      bytes[text.length] = byteAt(at);
    }
  }
  if (walked !== node.value) throw new SourceMapError("ambiguous_text");
  addSlot("text", text, bytes);
}

/** Maps the children of an element, whose own syntax before and after them is invisible. */
function mapWrapped(
  mapping: Mapping,
  node: Extract<PhrasingContent, Parent>,
  formats: Formats,
  tail: ProtectedAnchor["kind"],
): void {
  const [first, last] = [node.children[0], node.children.at(-1)];
  if (!first || !last) throw new SourceMapError(`ambiguous_${node.type}`);
  const { startByte, endByte } = placed(mapping, node);
  protect(mapping, "syntax", { startByte, endByte: placed(mapping, first).startByte });
  for (const child of node.children) mapInlineNode(mapping, child, formats);
  protect(mapping, tail, { startByte: placed(mapping, last).endByte, endByte });
}

function mapLinkNode(mapping: Mapping, node: Link, formats: Formats): void {
  const raw = rawOf(mapping, node);
  const label = labelOf(node);
  const [, number, bracketed, address = bracketed] = CITATION.exec(raw) ?? [];
  if (number) {
    if (label !== `[${number}]` || node.url !== address) throw new SourceMapError("ambiguous_citation");
    protect(mapping, "citation", placed(mapping, node), label);
  } else if (node.url.startsWith(INFERENCE_PREFIX)) protect(mapping, "inference", placed(mapping, node), label);
  else if (raw.startsWith("[")) mapWrapped(mapping, node, [...formats, "link"], "link_destination");
  else throw new SourceMapError("unsupported_link");
}

export function mapInlineNode(mapping: Mapping, node: PhrasingContent, formats: Formats): void {
  const span = placed(mapping, node);
  if (node.type === "text") mapTextNode(mapping, node, formats);
  else if (node.type === "link") mapLinkNode(mapping, node, formats);
  else if (node.type === "strong" || node.type === "emphasis")
    mapWrapped(mapping, node, [...formats, node.type], "syntax");
  else if (node.type === "delete") mapWrapped(mapping, node, [...formats, "strikethrough"], "syntax");
  else if (node.type === "break") protect(mapping, "hard_break", span, "\n");
  else if (node.type === "inlineCode") protect(mapping, "inline_code", span);
  else if (node.type === "image") protect(mapping, "image", span, node.alt ?? "");
  else throw new SourceMapError(`unsupported_${node.type}`);
}
