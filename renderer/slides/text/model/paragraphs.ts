/**
 * The text that is being edited. Each paragraph and run keeps a reference to its origin in the document, however it is
 * split or moved.
 */
import type { EditableParagraph, EditableRun } from "../../../../pptx-runtime/contract/index.ts";

export type RunLook = EditableRun["look"];
export type ParagraphFormat = EditableParagraph["format"];

export interface RunStyle {
  /**
   * Identifies the run of the document from which the text comes. `NO_ORIGIN` is for text that only has inherited
   * formats.
   */
  readonly origin: number;
  readonly look: RunLook;
}

export interface Run extends RunStyle {
  readonly text: string;
  readonly field?: string | undefined;
}

export interface Paragraph {
  readonly origin: number;
  readonly format: ParagraphFormat;
  /** The runs of the paragraph. There is always at least one: an empty paragraph has an empty run. */
  readonly runs: readonly Run[];
}

/** A range of offsets in a paragraph. A field counts as one character. */
export interface TextRange {
  readonly paragraph: number;
  readonly from: number;
  readonly to: number;
}

/** Matches Chinese, Japanese and Korean characters, which have a font of their own. */
export const WIDE_RE = /[\u2e80-\ud7ff\uf900-\uffef]/;

export const NO_ORIGIN = 0;
let lastOrigin = NO_ORIGIN;

export function withOrigins(paragraphs: readonly EditableParagraph[]): Paragraph[] {
  return paragraphs.map(({ format, runs }) => ({
    origin: ++lastOrigin,
    format,
    runs: runs.map((run) => ({ ...run, origin: ++lastOrigin })),
  }));
}

/** Replaces a part of a paragraph. The new text takes the style of the first replaced character. */
export function replaceRange(paragraph: Paragraph, { from, to }: TextRange, replacement: string): Paragraph {
  let end = 0;
  const runs = paragraph.runs.map((run) => {
    const start = end;
    end += run.field ? 1 : run.text.length;
    if (end <= from || start >= to) return run;
    const head = start <= from ? run.text.slice(0, from - start) + replacement : "";
    return { ...run, text: head + run.text.slice(to - start) };
  });
  const kept = runs.filter(({ text, field }) => text !== "" || field);
  return { ...paragraph, runs: kept.length > 0 ? kept : runs.slice(0, 1) };
}
