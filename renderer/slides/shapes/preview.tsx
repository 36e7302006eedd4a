import { presetOutline } from "../../../ooxml/drawing/portable.ts";

const SIDE = 18;

const LINE_PATHS: Readonly<Record<string, string>> = {
  line: "M1 1 17 17",
  lineArrow: "M1 1 17 17M11 16l6 1-1-6",
  lineArrowDouble: "M1 1 17 17M11 16l6 1-1-6M7 2 1 1l1 6",
  lineBent: "M0 2h9v14h9",
  lineCurved: "M0 2c14 0 4 14 18 14",
};

/** Shapes that people know as wider than tall, or as taller than wide. */
const WIDE_RE = /[rR]ect|Callout|ribbon|[wW]ave|homePlate|flowChart(?!Connector|Or|Summing|Collate|Sort|Off|Magnetic)/;
const NARROW_RE = /^(?:can|moon|upDownArrow|(?:left|right)Brace)$/;

function Outline({ shape, w, h }: { readonly shape: string; readonly w: number; readonly h: number }) {
  if (shape in LINE_PATHS) return <path d={LINE_PATHS[shape]} />;
  if (shape === "ellipse") return <ellipse cx={w / 2} cy={h / 2} rx={w / 2} ry={h / 2} />;
  const { polygonPoints, cornerRadiusPx, pathData = "", strokePathData = "" } = presetOutline(shape, { w, h });
  if (polygonPoints) return <polygon points={polygonPoints.join(" ")} />;
  if (pathData || strokePathData) return <path d={`${pathData} ${strokePathData}`} />;
  return <rect width={w} height={h} rx={cornerRadiusPx} />;
}

/** A small shape, drawn from the same outlines as on the slide. */
export function ShapePreview({ shape }: { readonly shape: string }) {
  const [w, h] = WIDE_RE.test(shape) ? [SIDE, 12] : NARROW_RE.test(shape) ? [10, SIDE] : [SIDE, SIDE];
  return (
    <svg
      aria-hidden="true"
      width={SIDE + 2}
      height={SIDE + 2}
      viewBox={`${(w - SIDE) / 2 - 1} ${(h - SIDE) / 2 - 1} ${SIDE + 2} ${SIDE + 2}`}
      fill="none"
      stroke="currentColor"
      strokeLinejoin="round"
    >
      <Outline shape={shape} w={w} h={h} />
    </svg>
  );
}
