/** The shapes that are offered. */
import { type NamedShape, SHAPE_GROUP_NAMES, SHAPE_NAMES } from "../../shape-names/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";

/** The explosion is the only one offered here, so its name has no number. */
const t = defineMessages({ irregularSeal1: ["爆炸形", "Explosion"] });

const LABELS = { ...SHAPE_NAMES, ...t };

export interface ShapeGroup {
  readonly title: () => string;
  readonly labels: Readonly<Record<string, () => string>>;
}

function groupOf(title: () => string, shapes: readonly NamedShape[]): ShapeGroup {
  return { title, labels: Object.fromEntries(shapes.map((shape) => [shape, LABELS[shape]])) };
}

// biome-ignore format: a list for each group
export const LINE_GROUP = groupOf(SHAPE_GROUP_NAMES.lines, [
  "line", "lineArrow", "lineArrowDouble", "lineBent", "lineCurved",
]);

// biome-ignore format: a list for each group
export const PRESET_GROUPS: readonly ShapeGroup[] = [
  groupOf(SHAPE_GROUP_NAMES.rectangles, [
    "rect", "roundRect", "snip1Rect", "snip2SameRect", "snip2DiagRect", "snipRoundRect", "round1Rect",
    "round2SameRect", "round2DiagRect",
  ]),
  groupOf(SHAPE_GROUP_NAMES.basic, [
    "ellipse", "triangle", "rtTriangle", "parallelogram", "trapezoid", "diamond", "pentagon", "hexagon",
    "octagon", "pie", "chord", "teardrop", "frame", "halfFrame", "corner", "diagStripe", "plus", "plaque",
    "can", "cube", "bevel", "donut", "noSmoking", "blockArc", "foldedCorner", "smileyFace", "heart",
    "lightningBolt", "sun", "moon", "cloud", "arc", "bracketPair", "bracePair", "leftBrace", "rightBrace",
  ]),
  groupOf(SHAPE_GROUP_NAMES.arrows, [
    "rightArrow", "leftArrow", "upArrow", "downArrow", "leftRightArrow", "upDownArrow", "quadArrow",
    "leftRightUpArrow", "bentArrow", "uturnArrow", "leftUpArrow", "bentUpArrow", "curvedRightArrow",
    "curvedLeftArrow", "curvedUpArrow", "curvedDownArrow", "stripedRightArrow", "notchedRightArrow",
    "homePlate", "chevron", "rightArrowCallout", "downArrowCallout", "leftRightArrowCallout", "circularArrow",
  ]),
  groupOf(SHAPE_GROUP_NAMES.equation, [
    "mathPlus", "mathMinus", "mathMultiply", "mathDivide", "mathEqual", "mathNotEqual",
  ]),
  groupOf(SHAPE_GROUP_NAMES.flowchart, [
    "flowChartProcess", "flowChartAlternateProcess", "flowChartDecision", "flowChartInputOutput",
    "flowChartPredefinedProcess", "flowChartInternalStorage", "flowChartDocument", "flowChartMultidocument",
    "flowChartTerminator", "flowChartPreparation", "flowChartManualInput", "flowChartManualOperation",
    "flowChartConnector", "flowChartOffpageConnector", "flowChartPunchedCard", "flowChartSummingJunction",
    "flowChartOr", "flowChartCollate", "flowChartSort", "flowChartMerge", "flowChartOnlineStorage",
    "flowChartDelay", "flowChartMagneticDisk", "flowChartDisplay",
  ]),
  groupOf(SHAPE_GROUP_NAMES.stars, [
    "irregularSeal1", "star4", "star5", "star6", "star8", "star12", "ribbon2", "ribbon", "verticalScroll",
    "horizontalScroll", "wave", "doubleWave",
  ]),
  groupOf(SHAPE_GROUP_NAMES.callouts, [
    "wedgeRectCallout", "wedgeRoundRectCallout", "wedgeEllipseCallout", "cloudCallout", "borderCallout1",
    "borderCallout2",
  ]),
];
