const INK = "#232425";
const ARC = "M16 5.07A8 8 0 1 1 8 5.07";
const HEAD = "M11.64 2.97L9.35 7.41L6.65 2.73Z";

const ROTATE_SVG = `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20" viewBox="0 0 24 24">
  <g fill="none" stroke-linecap="round" stroke-linejoin="round">
    <path d="${ARC}" stroke="#fff" stroke-width="5.5"/><path d="${HEAD}" fill="#fff" stroke="#fff" stroke-width="3"/>
    <path d="${ARC}" stroke="${INK}" stroke-width="2.4"/><path d="${HEAD}" fill="${INK}"/>
  </g>
</svg>`;

export const ROTATE_CURSOR = `url("data:image/svg+xml,${encodeURIComponent(ROTATE_SVG)}") 10 10, crosshair`;

/** The arrow of this cursor, for drawing the rotation handle. */
export const ROTATE_ARROW = { arc: ARC, head: HEAD, color: INK };

const RESIZE_CURSORS = ["ew-resize", "nwse-resize", "ns-resize", "nesw-resize"];

/** The cursor for a handle that is dragged in this direction, in degrees clockwise from the right. */
export function resizeCursor(degrees: number): string {
  return RESIZE_CURSORS.at(Math.round(degrees / 45) % 4) ?? "move";
}
