/** The themes that agents can ask for by name, and what keeps a deck readable under a new one. */
import { groupBy, sumOf } from "../../../shared/index.ts";
import { collectNodeInfos, editable, nodeIndex, solidHex6, textsThatFaded } from "../../analysis/index.ts";
import { contrastRatio, luminance } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { RenderFill, RenderNode, RenderSlide } from "../../render/index.ts";
import { areBlurred, chartMarkColors } from "../blocks/data-blocks.ts";
import { nodeOp } from "../node-ops.ts";

/** From here on, small letters can be read at ease. */
const EASY_CONTRAST = 4.5;
/** Of a chart's thin lines against the page. */
const MARK_CONTRAST = 2.5;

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
const _CLEAR = 3;

/**
 * Text in one colour of the scheme on a shape in another may stand out under one theme and sink under the next. What
 * could be read before the change takes the theme's dark or light colour, whichever stands out more. What fitted its frame
 * in the old font shrinks where it doesn't in the new one. Of a theme whose accents are much alike, charts take those that
 * aren't.
 */
export function buildReadableOps(
  before: readonly RenderSlide[],
  after: readonly RenderSlide[],
  { colors }: ThemePreset,
): OpRecord[] {
  return after.flatMap((slide, slideIndex) => {
    const earlier = before[slideIndex];
    if (!earlier) return [];
    const infos = collectNodeInfos(slide).filter(editable);
    const outgrown = infos.filter(({ id }) => spillOf(slide, id) > Math.max(0, spillOf(earlier, id)) + 1);
    const shrinking = outgrown.map((info) => {
      return nodeOp("setTextBodyProps", slideIndex, info, { props: { autofit: "shrink" } });
    });
    const recoloured = textsThatFaded(earlier, slide).flatMap(({ id, grounds }) => {
      const info = infos.find((each) => each.id === id);
      return info
        ? nodeOp("setFont", slideIndex, info, { font: { color: readableOn(grounds, colors) }, themed: true })
        : [];
    });
    const inTables = infos.flatMap((info) => {
      const cells = groupBy(fadedCells(earlier, slide, info.id), ({ ground }) => readableOn([ground], colors));
      return [...cells].map(([textColor, faded]) => {
        const edit = { textColor, cells: faded.map(({ row, col }) => ({ row, col })) };
        return nodeOp("setTableStyle", slideIndex, info, { edit, themed: true });
      });
    });
    const charts = infos.flatMap((info) => {
      const patch = chartPatch([earlier, slide], info.id, colors);
      return patch ? nodeOp("setChart", slideIndex, info, { patch, themed: true }) : [];
    });
    return [...shrinking, ...recoloured, ...inTables, ...charts];
  });
}

function readableOn(grounds: readonly string[], { dk1 = "", lt1 = "" }: ThemePreset["colors"]): string {
  const standsOut = (color: string) => sumOf(grounds.map((ground) => contrastRatio(color, luminance(ground) ?? 0)));
  return standsOut(dk1) > standsOut(lt1) ? dk1 : lt1;
}

/** Cells of a table whose words were easier to read before, each with what they stand on. */
function fadedCells(before: RenderSlide, after: RenderSlide, id: string) {
  const cellsOf = (slide: RenderSlide) => {
    const table = nodeIndex(slide).get(id);
    return (table?.type === "table" ? table.cells : []).map(({ row, col, fill, text }) => {
      const ground = solidHex6(fill) ?? solidHex6(slide.background) ?? "";
      const color = text?.lines[0]?.runs[0]?.color;
      const contrast = color ? contrastRatio(color, luminance(ground) ?? 1) : EASY_CONTRAST;
      return { row, col, ground, contrast };
    });
  };
  const old = cellsOf(before);
  return cellsOf(after).flatMap(({ contrast, ...cell }, at) =>
    contrast < Math.min(EASY_CONTRAST, old[at]?.contrast ?? 0) ? cell : [],
  );
}

/** What a chart needs so that its marks can be told apart and from the page, and its slices' labels be read. */
function chartPatch([before, after]: readonly [RenderSlide, RenderSlide], id: string, colors: ThemePreset["colors"]) {
  const [earlier, chart] = [nodeIndex(before).get(id), nodeIndex(after).get(id)];
  if (chart?.type !== "chart") return undefined;
  const marks = markColors(earlier, chart);
  const [old, now] = [marks.map(([color]) => color), marks.map(([, color]) => color)];
  const { lt1 = "", dk1 = "", dk2 = "" } = colors;
  const [oldGround, background] = [before, after].map((slide) => solidHex6(slide.background) ?? lt1);
  const isFaint = (color: string, ground = lt1) => contrastRatio(color, luminance(ground) ?? 1) < MARK_CONTRAST;
  const sinks = marks.some(([was, is]) => isFaint(is, background) && !isFaint(was, oldGround));

  let colorScheme: (string | null)[] | undefined;
  if (sinks || areBlurred(old, now)) {
    const accents = Object.entries(colors).flatMap(([slot, color]) => (slot.startsWith("accent") ? color : []));
    const palette = [...accents, dk2].filter((color) => !sinks || !isFaint(color, background));
    const fresh = chartMarkColors({ accent: palette[0] ?? lt1, palette, background }, now.length);
    // What kept its colour was coloured for what it says.
    colorScheme = fresh.map((color, at) => (old[at] === now[at] ? null : color));
  }
  // The figures on slices are black or white by the colour of each, which only a chart made here can be asked to renew.
  const hasOwnLabels = chart.appCreated && chart.wedges?.length === now.length;
  if (!hasOwnLabels) return colorScheme && { colorScheme };
  const textColor = readableOn([background ?? lt1], { dk1, lt1 });
  return { colorScheme: now.map((color, at) => colorScheme?.[at] ?? color), textColor };
}

/** Those of the series or slices, in their order, before and after. */
function markColors(before: RenderNode | undefined, after: RenderNode | undefined): [string, string][] {
  const [old, now] = [before, after].map((node) => {
    if (node?.type !== "chart") return [];
    const { swatches, wedges = [], bars, polylines } = node;
    const areas = polylines.map(({ color, areaFill }) => ({
      color: areaFill?.kind === "gradient" ? endOf(areaFill) : color,
    }));
    return (swatches.length > 0 ? swatches : [...wedges, ...bars, ...areas]).map(({ color }) => color.slice(0, 7));
  });
  // A series has as many bars as there are categories.
  const marks = [...new Map((old ?? []).map((color, at) => [color, now?.[at] ?? color]))];
  const isShared = before?.type === "chart" && before.swatches.length > marks.length;
  return isShared ? [] : marks;
}

function endOf({ stops }: Extract<RenderFill, { kind: "gradient" }>): string {
  return stops.at(-1)?.color ?? "";
}

/** How far a text runs out of a frame that is to stay as it is. */
function spillOf(slide: RenderSlide, id: string): number {
  const node = nodeIndex(slide).get(id);
  if ((node?.type !== "text" && node?.type !== "shape") || !node.text) return 0;
  const { autofit, vert, contentHeight, insets } = node.text;
  return autofit === "none" && !vert ? contentHeight + insets.t + insets.b - node.box.h : 0;
}
