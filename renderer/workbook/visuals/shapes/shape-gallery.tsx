import { ADDABLE_SHAPE_TYPES, LINE_SHAPE_TYPES, type ShapeType } from "../../../../shared/workbook/index.ts";
import { shapeOutlinePath } from "../../../sheet-drawings/index.ts";
import { shapeTexts } from "./shape-names.ts";

type TextKey = keyof typeof shapeTexts;

interface GalleryShape {
  readonly prst: ShapeType;
  readonly labelKey: TextKey;
}

interface ShapeGroup {
  readonly groupKey: TextKey;
  readonly shapes: readonly GalleryShape[];
}

function isTextKey(key: string): key is TextKey {
  return Object.hasOwn(shapeTexts, key);
}

function labelKeyOf(prst: ShapeType): TextKey {
  const kind = prst.replace(/^flowChart/, "flow");
  const key = `ribbonShape${kind.charAt(0).toUpperCase()}${kind.slice(1)}`;
  if (!isTextKey(key)) throw new Error(`The shape ${prst} has no name.`);
  return key;
}

/** The groups follow each other in the list of shapes; each begins with the one named here. */
const GROUPS = [
  ["ribbonShapeGroupRects", "rect"],
  ["ribbonShapeGroupBasic", "ellipse"],
  ["ribbonShapeGroupArrows", "rightArrow"],
  ["ribbonShapeGroupStars", "star4"],
  ["ribbonShapeGroupFlowchart", "flowChartProcess"],
  ["ribbonShapeGroupCallouts", "wedgeRectCallout"],
] as const;

const shapesOf = (kinds: readonly ShapeType[]) => kinds.map((prst) => ({ prst, labelKey: labelKeyOf(prst) }));

export const SHAPE_GALLERY: readonly ShapeGroup[] = [
  { groupKey: "ribbonShapeGroupLines", shapes: shapesOf(LINE_SHAPE_TYPES) },
  ...GROUPS.map(([groupKey, first], at) => {
    const next = GROUPS[at + 1]?.[1];
    const end = next ? ADDABLE_SHAPE_TYPES.indexOf(next) : undefined;
    return { groupKey, shapes: shapesOf(ADDABLE_SHAPE_TYPES.slice(ADDABLE_SHAPE_TYPES.indexOf(first), end)) };
  }),
];

interface IconProps {
  readonly prst: string;
  readonly size?: number;
}

/** Symbols of flowcharts are drawn lower, as they are wide on paper. */
const FLOWCHART_HEIGHT = 0.62;

export function ShapeGalleryIcon({ prst, size = 18 }: IconProps) {
  const height = prst.startsWith("flowChart") ? FLOWCHART_HEIGHT * size : size;
  const outline = shapeOutlinePath(prst, size, height);
  return (
    <svg
      width={size}
      height={size}
      viewBox={`-1 ${-1 - (size - height) / 2} ${size + 2} ${size + 2}`}
      aria-hidden="true"
    >
      {outline && <path d={outline} fill="none" stroke="currentColor" strokeWidth={1.2} strokeLinejoin="round" />}
    </svg>
  );
}
