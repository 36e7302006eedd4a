import { LINE_SHAPE_TYPES, SHAPE_TYPE_GROUPS, type ShapeType } from "../../../../shared/workbook/index.ts";
import { SHAPE_GROUP_NAMES } from "../../../shape-names/index.ts";
import { shapeOutlinePath } from "../../../sheet-drawings/index.ts";

interface ShapeGroup {
  readonly title: () => string;
  readonly shapes: readonly ShapeType[];
}

export const SHAPE_GALLERY: readonly ShapeGroup[] = [
  { title: SHAPE_GROUP_NAMES.lines, shapes: LINE_SHAPE_TYPES },
  { title: SHAPE_GROUP_NAMES.rectangles, shapes: SHAPE_TYPE_GROUPS.rectangles },
  { title: SHAPE_GROUP_NAMES.basic, shapes: SHAPE_TYPE_GROUPS.basic },
  { title: SHAPE_GROUP_NAMES.arrows, shapes: SHAPE_TYPE_GROUPS.arrows },
  { title: SHAPE_GROUP_NAMES.stars, shapes: SHAPE_TYPE_GROUPS.stars },
  { title: SHAPE_GROUP_NAMES.flowchart, shapes: SHAPE_TYPE_GROUPS.flowchart },
  { title: SHAPE_GROUP_NAMES.callouts, shapes: SHAPE_TYPE_GROUPS.callouts },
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
