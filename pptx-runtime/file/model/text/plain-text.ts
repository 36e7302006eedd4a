import type { ShapeElement } from "../records/elements.ts";

/** A shape's text without its formatting, a paragraph a line. */
export function plainText({ text }: ShapeElement): string {
  return (text?.paragraphs ?? []).map(({ runs }) => runs.map((run) => run.text).join("")).join("\n");
}
