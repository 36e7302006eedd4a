/** Whether a part of an element shows anything. */
import type { ShapeElement } from "./records/elements.ts";
import type { StrokeModel } from "./records/paint.ts";

const INVISIBLE_COLOR = /^(?:none|#?[0-9a-f]{6}00)$/i;

export function strokeInvisible(stroke: StrokeModel | undefined): boolean {
  if (!stroke || stroke.width === 0 || stroke.fill.type === "none") return true;
  return stroke.fill.type === "solid" && INVISIBLE_COLOR.test(stroke.fill.color);
}

export function hasVisibleText({ text }: ShapeElement): boolean {
  return text?.paragraphs.some(({ runs }) => runs.some((run) => run.text.trim() !== "")) ?? false;
}
