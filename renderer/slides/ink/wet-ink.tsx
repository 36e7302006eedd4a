import { useStore } from "zustand";
import { ink } from "./pens.ts";
import { INK_OPACITY, strokePath } from "./stroke.ts";

/** The strokes that are not pictures yet, for an SVG in the slide's coordinates. */
export function WetInk() {
  const { drawing, drying } = useStore(ink);
  return (drawing ? [...drying, drawing] : drying).map(({ tool, color, width, points }, index) => (
    <path
      // biome-ignore lint/suspicious/noArrayIndexKey: strokes have no identity, and paths no state
      key={index}
      d={strokePath(points)}
      fill="none"
      stroke={`#${color}`}
      strokeWidth={width}
      strokeOpacity={INK_OPACITY[tool]}
      strokeLinecap="round"
      strokeLinejoin="round"
    />
  ));
}
