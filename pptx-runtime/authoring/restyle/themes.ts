/** The themes that agents can ask for by name, and what keeps a deck readable under a new one. */
import { groupBy, sumOf } from "../../../shared/index.ts";
import { collectNodeInfos, editable, nodeIndex, textsThatFaded } from "../../analysis/index.ts";
import { contrastRatio, luminance } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { nodeOp } from "../node-ops.ts";

export const SEMANTIC_THEME_NAMES = ["formal-deep-blue", "executive-blue", "technology-blue"] as const;

type SemanticThemeName = (typeof SEMANTIC_THEME_NAMES)[number];

export interface ThemePreset {
  readonly name: string;
  /** By the twelve slots of a colour scheme. */
  readonly colors: Readonly<Record<string, string>>;
  readonly majorFont: string;
  readonly minorFont: string;
}

// biome-ignore format: a table
const THEMES: Record<SemanticThemeName, Pick<ThemePreset, "name" | "colors">> = {
  "formal-deep-blue": {
    name: "Formal Deep Blue",
    colors: {
      dk1: "#0F172A", lt1: "#F8FAFC", dk2: "#163A5F", lt2: "#E8EEF5", hlink: "#1D4ED8", folHlink: "#6D28D9",
      accent1: "#0F3C78", accent2: "#2A6F97", accent3: "#4C7A9F", accent4: "#7C9AB8", accent5: "#B7C7D9", accent6: "#D7E1EC",
    },
  },
  "executive-blue": {
    name: "Executive Blue",
    colors: {
      dk1: "#102A43", lt1: "#FFFFFF", dk2: "#243B53", lt2: "#F0F4F8", hlink: "#1D4ED8", folHlink: "#7C3AED",
      accent1: "#1D4ED8", accent2: "#2563EB", accent3: "#3B82F6", accent4: "#60A5FA", accent5: "#93C5FD", accent6: "#BFDBFE",
    },
  },
  "technology-blue": {
    name: "Technology Blue",
    colors: {
      dk1: "#0B132B", lt1: "#F8FAFC", dk2: "#1C2541", lt2: "#E2E8F0", hlink: "#2563EB", folHlink: "#7C3AED",
      accent1: "#0EA5E9", accent2: "#2563EB", accent3: "#06B6D4", accent4: "#14B8A6", accent5: "#60A5FA", accent6: "#A5B4FC",
    },
  },
};

export function semanticTheme(preset: SemanticThemeName): ThemePreset {
  return { ...THEMES[preset], majorFont: "Aptos Display", minorFont: "Aptos" };
}

/** Of a cell's text against its ground. */
const CLEAR = 3;

/**
 * Text in one colour of the scheme on a shape in another may stand out under one theme and sink under the next. What
 * could be read before the change takes the theme's dark or light colour, whichever stands out more. What fitted its frame
 * in the old font shrinks where it doesn't in the new one.
 */
export function buildReadableTextOps(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  { colors }: ThemePreset,
): OpRecord[] {
  return after.flatMap((slide, slideIndex) => {
    const earlier = before[slideIndex];
    if (!earlier) return [];
    const infos = collectNodeInfos(slide).filter(editable);
    const outgrown = infos.filter(({ id }) => overflows(slide, id) && !overflows(earlier, id));
    const shrinking = outgrown.map((info) => {
      return nodeOp("setTextBodyProps", slideIndex, info, { props: { autofit: "shrink" } });
    });
    const recoloured = textsThatFaded(earlier, slide).flatMap(({ id, grounds }) => {
      const info = infos.find((each) => each.id === id);
      return info ? nodeOp("setFont", slideIndex, info, { font: { color: clearest(colors, grounds) } }) : [];
    });
    const tables = infos.flatMap((info) => {
      const faded = fadedCells(nodeIndex(earlier).get(info.id), nodeIndex(slide).get(info.id));
      const byColor = groupBy(faded, ({ ground }) => clearest(colors, [ground]) ?? "");
      return [...byColor].map(([textColor, cells]) => {
        const edit = { textColor, cells: cells.map(({ row, col }) => ({ row, col })) };
        return nodeOp("setTableStyle", slideIndex, info, { edit });
      });
    });
    return [...shrinking, ...recoloured, ...tables];
  });
}

/** The scheme's dark or light colour, whichever stands out more. */
function clearest({ dk1, lt1 }: ThemePreset["colors"], grounds: readonly string[]): string | undefined {
  const standsOut = (color = "") => sumOf(grounds.map((ground) => contrastRatio(color, luminance(ground) ?? 0)));
  return standsOut(dk1) > standsOut(lt1) ? dk1 : lt1;
}

/** Cells on a ground of their own whose text could be read before. */
function fadedCells(before: RenderNode | undefined, after: RenderNode | undefined) {
  const inked = (node: RenderNode | undefined) =>
    (node?.type === "table" ? node.cells : []).flatMap(({ row, col, fill, text }) => {
      const ink = text?.lines.flatMap(({ runs }) => runs).find((run) => run.text.trim())?.color;
      if (!ink || fill.kind !== "solid") return [];
      return { row, col, ground: fill.color, isClear: contrastRatio(ink, luminance(fill.color) ?? 0) >= CLEAR };
    });
  const clear = new Set(inked(before).flatMap(({ row, col, isClear }) => (isClear ? `${row} ${col}` : [])));
  return inked(after).filter(({ row, col, isClear }) => !isClear && clear.has(`${row} ${col}`));
}

/** Only where the frame is to stay as it is. */
function overflows(slide: RenderSlide, id: string): boolean {
  const node = nodeIndex(slide).get(id);
  if ((node?.type !== "text" && node?.type !== "shape") || !node.text) return false;
  const { autofit, vert, contentHeight, insets } = node.text;
  return autofit === "none" && !vert && contentHeight + insets.t + insets.b > node.box.h + 1;
}
