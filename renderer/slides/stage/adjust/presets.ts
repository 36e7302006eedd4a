/** The handles of each preset, as far as the renderer draws what they change. */
import { type AdjustHandle, dial, slider, type Track, tip, withFixed } from "./handle.ts";

const fromLeft: Track = (a, { ss }) => [ss * a, 0];
const fromRight: Track = (a, { w, ss }) => [w - ss * a, 0];
const fromTop: Track = (a, { ss }) => [0, ss * a];
const fromBottom: Track = (a, { h, ss }) => [0, h - ss * a];
const alongBottom: Track = (a, { h, ss }) => [ss * a, h];
const intoSide: Track = (a, { h, ss }) => [ss * a, h / 2];

const shaftAcross =
  (at: number): Track =>
  (a, { w, h }) => [w * at, (h - h * a) / 2];
const shaftDown =
  (at: number): Track =>
  (a, { w, h }) => [(w - w * a) / 2, h * at];

const BLOCK_ARROWS = {
  right: [shaftAcross(0), fromRight],
  left: [shaftAcross(1), fromLeft],
  leftRight: [shaftAcross(0.5), (a, { w, ss }) => [w - Math.min(w / 2, ss * a), 0]],
  up: [shaftDown(1), fromTop],
  down: [shaftDown(0), fromBottom],
  upDown: [shaftDown(0.5), (a, { h, ss }) => [0, Math.min(h / 2, ss * a)]],
} satisfies Record<string, [shaft: Track, head: Track]>;

function blockArrowHandles(direction: keyof typeof BLOCK_ARROWS): AdjustHandle[] {
  const [shaft, head] = BLOCK_ARROWS[direction];
  return [slider("adj1", 50000, 1, shaft), slider("adj2", 50000, 1, head)];
}

const corner = (fallback: number, track = fromLeft, name = "adj") => slider(name, fallback, 0.5, track);
const star = (fallback: number, fixed = {}) =>
  withFixed(
    slider("adj", fallback, 0.5, (a, { w, h }) => [w / 2, h / 2 - h * a]),
    fixed,
  );
const speech = tip(0.5, ["adj1", -20833], ["adj2", 62500]);
const leaderStart = tip(0, ["adj2", -8333], ["adj1", 18750]);
const leaderBend = tip(0, ["adj4", -16667], ["adj3", 18750]);
const bar = slider("adj1", 23520, 0.35, (a, { w, h }) => [w * 0.13, (h - h * a) / 2]);

function brace(back: number): AdjustHandle[] {
  return [
    slider("adj1", 8333, 1, (a, { w, h, ss }) => [w / 2, Math.min(h / 4, ss * a)]),
    slider("adj2", 50000, 1, (a, { w, h }) => [w * (1 - back), h * a]),
  ];
}

/** The handles of an arrow callout. The tracks are those of one that points right, turned to where it really points. */
function arrowCallout(isUpright: boolean, isReversed: boolean): AdjustHandle[] {
  const turned =
    (track: Track): Track =>
    (a, measures) => {
      const lying = isUpright ? { ...measures, w: measures.h, h: measures.w } : measures;
      const [along, across] = track(a, lying);
      const x = isReversed ? lying.w - along : along;
      return isUpright ? [across, x] : [x, across];
    };
  return [
    slider(
      "adj1",
      25000,
      1,
      turned((a, { w, h, ss, share }) => [w - ss * share("adj3"), (h - ss * a) / 2]),
    ),
    slider(
      "adj2",
      25000,
      0.5,
      turned((a, { w, h, ss }) => [w, h / 2 - ss * a]),
    ),
    slider("adj3", 25000, 1, turned(fromRight)),
    slider(
      "adj4",
      64977,
      1,
      turned((a, { w, h }) => [w * a, h]),
    ),
  ];
}

/** The handles by preset. Presets with the same handles share a key. */
const HANDLES: Readonly<Record<string, readonly AdjustHandle[]>> = {
  "roundRect plaque": [corner(16667)],
  "snip1Rect round1Rect": [corner(16667, fromRight)],
  "snip2SameRect round2SameRect": [corner(16667, fromRight, "adj1"), corner(0, alongBottom, "adj2")],
  snip2DiagRect: [corner(0, fromLeft, "adj1"), corner(16667, fromRight, "adj2")],
  round2DiagRect: [corner(16667, fromLeft, "adj1"), corner(0, fromRight, "adj2")],
  snipRoundRect: [corner(16667, fromLeft, "adj1"), corner(16667, fromRight, "adj2")],
  triangle: [slider("adj", 50000, 1, (a, { w }) => [w * a, 0])],
  parallelogram: [slider("adj", 25000, 1, fromLeft)],
  "trapezoid plus": [corner(25000)],
  hexagon: [withFixed(corner(25000), { vf: 115470 })],
  octagon: [corner(29289)],
  frame: [corner(12500, fromLeft, "adj1")],
  halfFrame: [slider("adj1", 33333, 1, fromTop), slider("adj2", 33333, 1, fromLeft)],
  corner: [slider("adj1", 50000, 1, fromBottom), slider("adj2", 50000, 1, fromLeft)],
  diagStripe: [slider("adj", 50000, 1, (a, { h }) => [0, h * a])],
  cube: [slider("adj", 25000, 1, fromTop)],
  can: [slider("adj", 25000, 0.5, (a, { w, h }) => [w / 2, h * a])],
  bevel: [corner(12500)],
  foldedCorner: [corner(16667, (a, { w, h, ss }) => [w - ss * a, h])],
  donut: [corner(25000, intoSide)],
  noSmoking: [corner(18750, intoSide)],
  moon: [slider("adj", 50000, 0.875, (a, { w, h }) => [w * a, h / 2])],
  sun: [slider("adj", 25000, 0.35, (a, { w, h }) => [w / 2 - w * a, h / 2])],
  teardrop: [slider("adj", 100000, 2, (a, { w, h }) => [(w / 2) * (1 + a), (h / 2) * (1 - a)])],
  arc: [dial("adj1", 270), dial("adj2", 0)],
  chord: [dial("adj1", 45), dial("adj2", 270)],
  pie: [dial("adj1", 0), dial("adj2", 270)],
  blockArc: [dial("adj1", 180), dial("adj2", 0), corner(25000, (a, { w, ss }) => [w / 2, ss * a], "adj3")],

  "leftBracket rightBracket": [slider("adj", 8333, 1, (a, { w, h, ss }) => [w / 2, Math.min(h / 2, ss * a)])],
  bracketPair: [corner(16667, fromTop)],
  bracePair: [slider("adj", 8333, 0.25, fromTop)],
  leftBrace: brace(1),
  rightBrace: brace(0),

  "rightArrow notchedRightArrow stripedRightArrow": blockArrowHandles("right"),
  leftArrow: blockArrowHandles("left"),
  leftRightArrow: blockArrowHandles("leftRight"),
  upArrow: blockArrowHandles("up"),
  downArrow: blockArrowHandles("down"),
  upDownArrow: blockArrowHandles("upDown"),
  "homePlate chevron": [slider("adj", 50000, 1, fromRight)],
  quadArrow: [
    corner(22500, (a, { w, ss, share }) => [(w - ss * a) / 2, ss * share("adj3")], "adj1"),
    corner(22500, (a, { w, ss }) => [w / 2 - ss * a, 0], "adj2"),
    corner(22500, (a, { w, ss }) => [w, ss * a], "adj3"),
  ],
  bentArrow: [
    withFixed(corner(25000, alongBottom, "adj1"), { adj2: 25000, adj3: 25000, adj4: 43750 }),
    corner(25000, (a, { w, ss }) => [w, ss * a], "adj2"),
    corner(25000, fromRight, "adj3"),
  ],
  bentUpArrow: [
    corner(25000, fromBottom, "adj1"),
    corner(25000, fromRight, "adj2"),
    corner(25000, (a, { w, ss }) => [w, ss * a], "adj3"),
  ],
  rightArrowCallout: arrowCallout(false, false),
  leftArrowCallout: arrowCallout(false, true),
  downArrowCallout: arrowCallout(true, false),
  upArrowCallout: arrowCallout(true, true),

  star4: [star(12500)],
  star5: [star(19098, { hf: 105146, vf: 110557 })],
  star6: [star(28868, { hf: 115470 })],
  star7: [star(34601, { hf: 102572, vf: 105210 })],
  star10: [star(42533, { hf: 105146 })],
  "star8 star12 star16 star24 star32": [star(37500)],
  wave: [
    withFixed(
      slider("adj1", 12500, 0.2, (a, { h }) => [0, h * a]),
      { adj2: 0 },
    ),
  ],
  doubleWave: [
    withFixed(
      slider("adj1", 6250, 0.125, (a, { h }) => [0, h * a]),
      { adj2: 0 },
    ),
  ],
  verticalScroll: [slider("adj", 12500, 0.25, fromTop)],
  horizontalScroll: [slider("adj", 12500, 0.25, fromLeft)],
  mathMinus: [bar],

  "wedgeRectCallout wedgeEllipseCallout cloudCallout": [speech],
  wedgeRoundRectCallout: [withFixed(speech, { adj3: 16667 })],
  "callout1 borderCallout1 accentCallout1 accentBorderCallout1": [
    leaderStart,
    tip(0, ["adj4", -38333], ["adj3", 112500]),
  ],
  "callout2 borderCallout2 accentCallout2 accentBorderCallout2": [
    leaderStart,
    leaderBend,
    tip(0, ["adj6", -46667], ["adj5", 112500]),
  ],
  "bentConnector3 curvedConnector3": [slider("adj1", 50000, 1, (a, { w, h }) => [w * a, h / 2])],
};

export const PRESET_HANDLES: ReadonlyMap<string, readonly AdjustHandle[]> = new Map(
  Object.entries(HANDLES).flatMap(([presets, handles]) => presets.split(" ").map((preset) => [preset, handles])),
);
