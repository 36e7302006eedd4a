import { ADDABLE_SHAPE_TYPES, LINE_SHAPE_TYPES, type ShapeType } from "../../../../shared/workbook/index.ts";
import { SHAPE_GROUP_NAMES } from "../../../shape-names/index.ts";
import { shapeOutlinePath } from "../../../sheet-drawings/index.ts";

interface ShapeGroup {
  readonly title: () => string;
  readonly shapes: readonly ShapeType[];
}

/** The groups of the gallery, each with its first shape. The shapes of a group are adjacent in the list. */
const GROUPS = [
  ["rectangles", "rect"],
  ["basic", "ellipse"],
  ["arrows", "rightArrow"],
  ["stars", "star4"],
  ["flowchart", "flowChartProcess"],
  ["callouts", "wedgeRectCallout"],
] as const;

export const SHAPE_GALLERY: readonly ShapeGroup[] = [
  { title: SHAPE_GROUP_NAMES.lines, shapes: LINE_SHAPE_TYPES },
  ...GROUPS.map(([group, first], at) => {
    const next = GROUPS[at + 1]?.[1];
    const end = next ? ADDABLE_SHAPE_TYPES.indexOf(next) : undefined;
    return {
      title: SHAPE_GROUP_NAMES[group],
      shapes: ADDABLE_SHAPE_TYPES.slice(ADDABLE_SHAPE_TYPES.indexOf(first), end),
    };
  }),
];

interface IconProps {
  readonly prst: string;
  readonly size?: number;
}

/** Flowchart symbols are less high, since most of them are wide. */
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
