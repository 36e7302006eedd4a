import type { ShapeElement, SlideElement } from "../records/elements.ts";
import type { TextBodyModel } from "../records/text.ts";

export function paragraphPlainText({ runs }: { readonly runs: readonly { readonly text: string }[] }): string {
  return runs.map(({ text }) => text).join("");
}

/** A shape's text without its format, with a line for each paragraph. */
export function plainText({ text }: ShapeElement): string {
  return (text?.paragraphs ?? []).map(paragraphPlainText).join("\n");
}

/** The texts of an element, also in its cells and, for a group, in its children. */
export function textBodies(element: SlideElement): TextBodyModel[] {
  if (element.type === "group") return element.children.flatMap(textBodies);
  if (element.type === "table") return element.rows.flat().flatMap(({ text }) => text ?? []);
  return "text" in element && element.text ? [element.text] : [];
}
