import type { ShapeElement } from "../records/elements.ts";

export function paragraphPlainText({ runs }: { readonly runs: readonly { readonly text: string }[] }): string {
  return runs.map(({ text }) => text).join("");
}

/** A shape's text without its format, with a line for each paragraph. */
export function plainText({ text }: ShapeElement): string {
  return (text?.paragraphs ?? []).map(paragraphPlainText).join("\n");
}
