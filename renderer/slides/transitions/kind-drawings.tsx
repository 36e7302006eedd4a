/** Shows what each transition does to two slides, on a square of 24 units. The old one is faint, the new one full. */
import type { ReactNode } from "react";
import type { TransitionKind } from "../../../pptx-runtime/contract/index.ts";

const FAINT = 0.3;

/** A filled area. It has a hole wherever its outlines overlap. */
const area = (d: string, opacity = 1) => <path d={d} fillRule="evenodd" stroke="none" opacity={opacity} />;

/** A slide that fills the screen. */
const SLIDE = "M4 5h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z";

/** The arrows. The path of each begins at its tip. */
const UP = "l3.4 3.4h-2.3v3.2h-2.2v-3.2h-2.3z";
const RIGHT = "l-3.4 3.4v-2.3h-3.2v-2.2h3.2v-2.3z";
const LEFT = "l3.4 3.4v-2.3h3.2v-2.2h-3.2v-2.3z";

/** A slide that lies over another. */
const ABOVE = "M9 9h11.5a1.5 1.5 0 0 1 1.5 1.5V19a1.5 1.5 0 0 1-1.5 1.5H9A1.5 1.5 0 0 1 7.5 19v-8.5A1.5 1.5 0 0 1 9 9z";
const BELOW =
  "M3.5 3.5h12A1.5 1.5 0 0 1 17 5v2.7H8.7a2.5 2.5 0 0 0-2.5 2.5v4.3H3.5A1.5 1.5 0 0 1 2 13V5a1.5 1.5 0 0 1 1.5-1.5z";

/** A slide made of squares. Those marked with an x are already the new slide's. */
const SQUARES = [".x.x.xx.xx", "x.x..x.xxx", "..x.x.xx.x", ".x..x.x.xx", "x..x.xx.xx", ".x..x..xxx", "..x.x.x.xx"];
const squares = (wanted: string) =>
  SQUARES.flatMap((row, y) => [...row].map((mark, x) => (mark === wanted ? `M${2 + 2 * x} ${5 + 2 * y}h2v2h-2z` : "")));

const PIPS = [
  [7, 8.5],
  [17, 8.5],
  [12, 12],
  [7, 15.5],
  [17, 15.5],
].map(([x = 0, y = 0]) => `M${x - 1.4} ${y}a1.4 1.4 0 1 0 2.8 0a1.4 1.4 0 1 0-2.8 0z`);

/** The drawings by transition, in the gallery's order. */
export const DRAWINGS: Readonly<Record<Exclude<TransitionKind, "none">, ReactNode>> = {
  morph: (
    <>
      <path d={SLIDE} fill="none" strokeWidth={1.5} />
      {area("M6.4 13.4 13.3 8.4 17 15.5 7.7 16.5z", FAINT)}
      <circle cx={7.4} cy={14.9} r={1.6} stroke="none" />
      <circle cx={15.4} cy={11.8} r={3.9} stroke="none" />
    </>
  ),
  fade: (
    <>
      {area(SLIDE, 0.15)}
      {Array.from({ length: 17 }, (_, at) => at + 4).map((x) => (
        <path key={x} d={`M${x} 5H20a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H${x}z`} stroke="none" opacity={0.12} />
      ))}
    </>
  ),
  push: (
    <>
      {area("M2 2h20v4a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2z", FAINT)}
      {area(`M4 9.5h16a2 2 0 0 1 2 2V22H2V11.5a2 2 0 0 1 2-2zM12 12.3${UP}`)}
    </>
  ),
  wipe: (
    <>
      {area("M11 5v14H4a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z", FAINT)}
      {area("M11 5h9a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2h-9z")}
    </>
  ),
  split: (
    <>
      {area("M2 9V7a2 2 0 0 1 2-2h16a2 2 0 0 1 2 2v2zM2 15v2a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-2z", FAINT)}
      {area("M2 9h20v6H2z")}
    </>
  ),
  circle: (
    <>
      {area(`${SLIDE}M7 12a5 5 0 0 0 10 0 5 5 0 0 0-10 0z`, FAINT)}
      <circle cx={12} cy={12} r={5} stroke="none" />
    </>
  ),
  cover: (
    <>
      {area(BELOW, FAINT)}
      {area(`${ABOVE}M11.4 14.75${LEFT}`)}
    </>
  ),
  pull: (
    <g transform="matrix(-1 0 0 1 24 0)">
      {area(BELOW)}
      {area(ABOVE, FAINT)}
      {area(`M18.1 14.75${RIGHT}`)}
    </g>
  ),
  dissolve: (
    <>
      {area(squares(".").join(""), FAINT)}
      {area(squares("x").join(""))}
    </>
  ),
  zoom: (
    <>
      <path d={SLIDE} fill="none" strokeWidth={1.3} strokeDasharray="2 2.2" />
      {area("M8.5 8.5h7a1 1 0 0 1 1 1v5a1 1 0 0 1-1 1h-7a1 1 0 0 1-1-1v-5a1 1 0 0 1 1-1z")}
    </>
  ),
  random: area(`${SLIDE}${PIPS.join("")}`),
};
