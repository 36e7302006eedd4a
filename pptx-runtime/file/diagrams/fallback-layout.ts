/**
 * Lays out a diagram without a drawing part. Its own layout definition isn't run. Instead, the most similar one of
 * several built-in layouts is used.
 */

import { parseXml } from "../../../ooxml/index.ts";
import { EMU_PER_PX } from "../../../shared/index.ts";
import type { ShapeElement, SlideParseContext } from "../model/index.ts";
import { type DiagramBox, dgmSp } from "./boxes.ts";
import { diagramCycleColors, diagramNodeStyle } from "./colors.ts";
import { readDiagramRoots } from "./data-model.ts";
import { arrowRing, cycle, cycleMatrix, radial, radialList } from "./families/cycles.ts";
import type { Diagram, Family } from "./families/family.ts";
import { blocks, cards, flatGrid, quarters } from "./families/grids.ts";
import { hierarchy, orgChart } from "./families/hierarchies.ts";
import { columns, pictureList, tableList } from "./families/horizontal-lists.ts";
import {
  chevronRow,
  colProcess,
  equation,
  procCards,
  risingArrow,
  ruleArrow,
  segments,
  stepped,
} from "./families/processes.ts";
import {
  arrowList,
  boxList,
  chevronList,
  pyramid,
  pyramidList,
  sideList,
  stacked,
  strips,
} from "./families/vertical-lists.ts";
import { previewShape } from "./preview-shape.ts";
import { withFittingText } from "./text-fit.ts";

/** The layouts by id. The first pattern that matches is used. */
const FAMILIES: readonly (readonly [RegExp, Family])[] = [
  [/^cycle4$/, cycleMatrix],
  [/^arrow5/, arrowRing],
  [/^hProcess3(#|$)/, ruleArrow],
  [/^hList[12]$/, columns],
  [/^hList3$/, tableList],
  [/^pList/, pictureList],
  [/^list/, boxList],
  [/^vList5$|^Bracket/, sideList],
  [/^vList6$/, arrowList],
  [/^vProcess5$/, stepped],
  [/^process4$/, segments],
  [/^(vList|vProcess|process2$)/, stacked],
  [/^matrix1$/, quarters],
  [/^bList/, cards],
  [/^(process|hProcess|bProcess)/, procCards],
  [/^lProcess/, colProcess],
  [/^equation/, equation],
  [/^pyramid2$/, pyramidList],
  [/^pyramid/, pyramid],
  [/^Picture/, strips],
  [/^chevron2$/, chevronList],
  [/^chevron/, chevronRow],
  [/^arrow2$/, risingArrow],
  [/^radial2$/, radialList],
  [/^radial/, radial],
  [/^cycle/, cycle],
  [/orgchart/i, orgChart],
  [/^hierarchy/, hierarchy],
];

/** The maximum thickness of lines between nodes, which are drawn as boxes. */
const THICKEST_LINE_EMU = 4 * EMU_PER_PX;

/**
 * The shapes in drawing order, relative to the frame's corner. Empty if the data part has no nodes. `layoutId` is the
 * last segment of the layout definition's `uniqueId`.
 */
export function layoutDiagramFallback(
  dataXml: string,
  ctx: SlideParseContext,
  frameCx: number,
  frameCy: number,
  layoutId?: string,
  colorsXml?: string,
  layoutXml?: string,
  styleXml?: string,
): ShapeElement[] {
  const [first, ...others] = readDiagramRoots(dataXml);
  if (!first) return [];
  const colors = diagramCycleColors(colorsXml, ctx);
  const diagram: Diagram = { roots: [first, ...others], width: frameCx, height: frameCy, colors, ctx, layoutXml };
  const style = diagramNodeStyle(styleXml, ctx);
  const isNode = ({ fill, rect: [, , w, h] }: DiagramBox) =>
    typeof fill === "string" && colors.includes(fill) && Math.min(w, h) > THICKEST_LINE_EMU;
  const boxes = familyOf(diagram, layoutId)(diagram).map((box) => (style && isNode(box) ? { ...box, style } : box));
  return parseXml(
    withFittingText(boxes)
      .map((box) => dgmSp(box, ctx))
      .join(""),
  ).children.map((shape) => previewShape(shape, ctx));
}

function familyOf({ roots }: Diagram, layoutId = ""): Family {
  const named = FAMILIES.find(([pattern]) => pattern.test(layoutId));
  return named?.[1] ?? (roots.some((root) => root.children.length > 0) ? blocks : flatGrid);
}
