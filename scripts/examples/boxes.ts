/** The shapes that the examples are made of, as the ops that an agent would send. */
import type { OpRecord } from "../../pptx-runtime/ops/index.ts";
import type { Frame } from "../../shared/slide-styles/index.ts";

export type Line = readonly [text: string, size: number, color: string, bold?: "bold"];

interface BoxLook {
  readonly kind?: string;
  readonly fill?: string;
  readonly stroke?: string;
  readonly align?: "left" | "center";
  readonly anchor?: "t" | "ctr" | "b";
  readonly inset?: number;
}

const offsetOf = ([x, y, cx, cy]: Frame) => ({ x, y, cx, cy });

export function box(frame: Frame, lines: readonly Line[], look: BoxLook = {}): OpRecord {
  const { kind = "textbox", fill, stroke, align = "left", anchor = "ctr", inset = 0 } = look;
  const paragraphs = lines.map(([text, fontSize, color, bold], at) => ({
    runs: [{ text, fontSize, color, bold: bold === "bold" }],
    align,
    lineHeight: 125,
    spaceBefore: at > 0 ? 6 : 0,
  }));
  const insets = { l: inset, t: 0, r: inset, b: 0 };
  return {
    op: "addElement",
    kind,
    offset: offsetOf(frame),
    ...(fill && { fill }),
    ...(stroke && { stroke }),
    ...(lines.length > 0 && { paragraphs, bodyPr: { wrap: "square", anchor, insets } }),
  };
}
