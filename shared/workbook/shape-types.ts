/** The preset shapes that can be added to a sheet, by their groups in the gallery. */
// biome-ignore format: a list for each group
export const SHAPE_TYPE_GROUPS = {
  rectangles: [
    "rect", "roundRect", "snip1Rect", "snip2SameRect", "snip2DiagRect", "snipRoundRect", "round1Rect",
    "round2SameRect", "round2DiagRect",
  ],
  basic: [
    "ellipse", "triangle", "rtTriangle", "parallelogram", "trapezoid", "diamond", "pentagon", "hexagon",
    "octagon", "plus", "mathPlus", "pie", "chord", "teardrop", "frame", "halfFrame", "corner", "diagStripe",
    "donut", "noSmoking", "blockArc", "foldedCorner", "bevel", "cube", "can", "lightningBolt", "heart", "sun",
    "moon", "cloud", "arc", "plaque", "smileyFace", "leftBracket", "rightBracket", "leftBrace", "rightBrace",
  ],
  arrows: [
    "rightArrow", "leftArrow", "upArrow", "downArrow", "leftRightArrow", "upDownArrow", "quadArrow",
    "bentArrow", "uturnArrow", "curvedRightArrow", "stripedRightArrow", "notchedRightArrow", "chevron",
    "homePlate",
  ],
  stars: [
    "star4", "star5", "star6", "star7", "star8", "star10", "star12", "star16", "star24", "star32",
    "irregularSeal1", "irregularSeal2", "ribbon", "ribbon2", "wave", "doubleWave",
  ],
  flowchart: [
    "flowChartProcess", "flowChartAlternateProcess", "flowChartDecision", "flowChartPredefinedProcess",
    "flowChartInternalStorage", "flowChartDocument", "flowChartMultidocument", "flowChartTerminator",
    "flowChartPreparation", "flowChartManualInput", "flowChartManualOperation", "flowChartConnector",
    "flowChartOffpageConnector", "flowChartMagneticDisk", "flowChartMagneticDrum", "flowChartDisplay",
    "flowChartDelay", "flowChartOr", "flowChartCollate", "flowChartSort", "flowChartExtract",
    "flowChartMerge", "flowChartSummingJunction", "flowChartPunchedTape",
  ],
  callouts: [
    "wedgeRectCallout", "wedgeRoundRectCallout", "wedgeEllipseCallout", "cloudCallout",
  ],
} as const;

export const ADDABLE_SHAPE_TYPES = Object.values(SHAPE_TYPE_GROUPS).flat();

/** The lines that can be added. In the file, they are connectors with or without arrowheads. */
export const LINE_SHAPE_TYPES = ["line", "lineArrow", "lineArrowDouble", "lineBent", "lineCurved"] as const;

export type ShapeType = (typeof ADDABLE_SHAPE_TYPES)[number] | (typeof LINE_SHAPE_TYPES)[number];
