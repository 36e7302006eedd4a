/** Derives the colours and looks of composed content from a template pack. */
import { z } from "zod";
import { contrastRatio, mixColors } from "../../../ooxml/drawing/portable.ts";

const color = z.string().regex(/^#[0-9a-fA-F]{6}$/);

/** The looks as the template pack's manifest describes them. */
export const packLookSchema = z.object({
  ground: color,
  text: color,
  /** The colour for strong fills, and for emphasised text without a colour of its own. */
  strong: color,
  /** A fill that hardly differs from the page. */
  soft: color,
  /** The colours of chart marks, with the leading one first. */
  marks: z.array(color).min(1),
  cards: z.enum(["filled", "outlined", "ruled", "barred", "headed"]),
  steps: z.enum(["arrows", "line", "numbers"]),
  callout: z.enum(["band", "tint", "bar"]),
  corners: z.enum(["square", "round"]),
});

export type PackLook = z.infer<typeof packLookSchema>;

/** The contrast that small text needs, and that large or bold text needs. */
const READABLE = { small: 4.5, large: 3 };
const STEPS = 10;

export interface Palette extends PackLook {
  readonly accent: string;
  /** The accent, made as dark or as light as large text needs it. */
  readonly accentText: string;
  /** The colour of remarks, sources and the texts of charts. */
  readonly quiet: string;
  readonly line: string;
  /** The colour of large or bold text on a fill. */
  on(ground: string): string;
}

export function paletteOf(look: PackLook): Palette {
  const { ground, text, strong, soft, marks } = look;
  const accent = marks[0] ?? strong;
  const grounds = [ground, soft];
  /** Mixes a colour with the text's own until it can be read. */
  const legible = (color: string, least: number) =>
    Array.from({ length: STEPS + 1 }, (_, step) => mixColors(color, 1 - step / STEPS, text)).find((mixed) =>
      grounds.every((behind) => contrastOn(mixed, behind) >= least),
    ) ?? text;
  return {
    ...look,
    accent,
    accentText: legible(accent, READABLE.large),
    quiet: legible(mixColors(text, 0.7, ground), READABLE.small),
    line: mixColors(text, 0.18, ground),
    on: (behind) =>
      [ground, strong, text, "#000000"].find((color) => contrastOn(color, behind) >= READABLE.large) ?? "#FFFFFF",
  };
}

function contrastOn(color: string, behind: string): number {
  return contrastRatio(color, behind);
}
