/** The figures that bent text can have. */

import { ADJUST_UNITS } from "../../../ooxml/drawing/portable.ts";
import { ANGLE_UNITS_PER_DEGREE, RADIANS_PER_DEGREE } from "../../../shared/index.ts";

/** The beginning and end of the text for each position across it, in fractions of the box. */
export interface Envelope {
  /** Whether the envelope gives the top and bottom of columns, or the left and right of rows. */
  along: "columns" | "rows";
  from(share: number): number;
  to(share: number): number;
}

type EnvelopeOf = (adjust: number) => Envelope;

const HALF_TURN = 180 * ANGLE_UNITS_PER_DEGREE;

/** A parabola with 0 at both ends and 1 in the middle. */
const hump = (u: number) => 1 - (1 - 2 * u) ** 2;
const dome = (u: number) => Math.sqrt(Math.max(hump(u), 0));
const roof = (u: number) => 1 - Math.abs(1 - 2 * u);
/** A rising curve, which is above the diagonal at first and below it later. */
const climb = (u: number) => u ** 3 + (15 * u * u * (1 - u) + 9 * u * (1 - u) ** 2) / 4;
/** One period of a wave. It is as high as a cubic curve whose handles extend ten thirds beyond its ends. */
const swing = (u: number) => (1 - u) * u * (1 - 2 * u) * 10;

const columns = (from: Envelope["from"], to: Envelope["to"]): Envelope => ({ along: "columns", from, to });
const top = () => 0;
const bottom = () => 1;

export const ENVELOPES = new Map<string, readonly [adjust: number, EnvelopeOf]>([
  ["textPlain", [50000, () => columns(top, bottom)]],
  [
    "textStop",
    [
      25000,
      (a) =>
        columns(
          (u) => a * Math.max(1 - 3 * Math.min(u, 1 - u), 0),
          (u) => 1 - a * Math.max(1 - 3 * Math.min(u, 1 - u), 0),
        ),
    ],
  ],
  ["textTriangle", [50000, (a) => columns((u) => a * (1 - roof(u)), bottom)]],
  ["textTriangleInverted", [50000, (a) => columns(top, (u) => a + (1 - a) * roof(u))]],
  [
    "textChevron",
    [
      25000,
      (a) =>
        columns(
          (u) => a * (1 - roof(u)),
          (u) => 1 - a * roof(u),
        ),
    ],
  ],
  [
    "textChevronInverted",
    [
      75000,
      (a) =>
        columns(
          (u) => (1 - a) * roof(u),
          (u) => a + (1 - a) * roof(u),
        ),
    ],
  ],
  [
    "textWave1",
    [
      12500,
      (a) =>
        columns(
          (u) => a - a * swing(u),
          (u) => 1 - a - a * swing(u),
        ),
    ],
  ],
  [
    "textWave2",
    [
      12500,
      (a) =>
        columns(
          (u) => a + a * swing(u),
          (u) => 1 - a + a * swing(u),
        ),
    ],
  ],
  [
    "textDoubleWave1",
    [
      6250,
      (a) =>
        columns(
          (u) => a - a * swing((2 * u) % 1),
          (u) => 1 - a - a * swing((2 * u) % 1),
        ),
    ],
  ],
  [
    "textWave4",
    [
      6250,
      (a) =>
        columns(
          (u) => a + a * swing((2 * u) % 1),
          (u) => 1 - a + a * swing((2 * u) % 1),
        ),
    ],
  ],
  [
    "textInflate",
    [
      18750,
      (a) =>
        columns(
          (u) => a * (1 - hump(u)),
          (u) => 1 - a * (1 - hump(u)),
        ),
    ],
  ],
  [
    "textDeflate",
    [
      18750,
      (a) =>
        columns(
          (u) => a * hump(u),
          (u) => 1 - a * hump(u),
        ),
    ],
  ],
  ["textInflateBottom", [81250, (a) => columns(top, (u) => a + (1 - a) * hump(u))]],
  ["textInflateTop", [18750, (a) => columns((u) => a * (1 - hump(u)), bottom)]],
  ["textDeflateBottom", [50000, (a) => columns(top, (u) => 1 - (1 - a) * hump(u))]],
  ["textDeflateTop", [50000, (a) => columns((u) => a * hump(u), bottom)]],
  [
    "textSlantUp",
    [
      55556,
      (a) =>
        columns(
          (u) => a * (1 - u),
          (u) => 1 - a * u,
        ),
    ],
  ],
  [
    "textSlantDown",
    [
      44444,
      (a) =>
        columns(
          (u) => (1 - a) * u,
          (u) => a + (1 - a) * u,
        ),
    ],
  ],
  [
    "textCanUp",
    [
      85714,
      (a) =>
        columns(
          (u) => (1 - a) * (1 - dome(u)),
          (u) => 1 - (1 - a) * dome(u),
        ),
    ],
  ],
  [
    "textCanDown",
    [
      14286,
      (a) =>
        columns(
          (u) => a * dome(u),
          (u) => 1 - a * (1 - dome(u)),
        ),
    ],
  ],
  [
    "textFadeRight",
    [
      33333,
      (a) =>
        columns(
          (u) => a * u,
          (u) => 1 - a * u,
        ),
    ],
  ],
  [
    "textFadeLeft",
    [
      33333,
      (a) =>
        columns(
          (u) => a * (1 - u),
          (u) => 1 - a * (1 - u),
        ),
    ],
  ],
  [
    "textCascadeUp",
    [
      44444,
      (a) =>
        columns(
          (u) => ((1 - a) * (1 - u)) / 4,
          (u) => 1 - (1 - a) * u,
        ),
    ],
  ],
  [
    "textCascadeDown",
    [
      44444,
      (a) =>
        columns(
          (u) => ((1 - a) * u) / 4,
          (u) => a + (1 - a) * u,
        ),
    ],
  ],
  [
    "textCurveUp",
    [
      45977,
      (a) =>
        columns(
          (u) => a * climb(1 - u),
          (u) => 1 - 0.375 * a * (1 - hump(u)),
        ),
    ],
  ],
  [
    "textCurveDown",
    [
      45977,
      (a) =>
        columns(
          (u) => a * climb(u),
          (u) => 1 - 0.375 * a * (1 - hump(u)),
        ),
    ],
  ],
  ["textFadeUp", [33333, (a) => ({ along: "rows", from: (v) => a * (1 - v), to: (v) => 1 - a * (1 - v) })]],
  ["textFadeDown", [33333, (a) => ({ along: "rows", from: (v) => a * v, to: (v) => 1 - a * v })]],
]);

interface Point {
  readonly x: number;
  readonly y: number;
}

/** A path through the box, in fractions of its sides. */
export type Path = (share: number) => Point;

const level: Path = (x) => ({ x, y: 0.5 });

/**
 * An arc. Angles are clockwise from the right in degrees, and the radius is relative to the ellipse that fills the box.
 */
function arc(start: number, sweep: number, radius = 1): Path {
  return (share) => {
    const angle = (start + sweep * share) * RADIANS_PER_DEGREE;
    return { x: (1 + radius * Math.cos(angle)) / 2, y: (1 + radius * Math.sin(angle)) / 2 };
  };
}

const archUp = (start: number, radius?: number) => arc(start, 2 * turn(270 - start), radius);
const archDown = (end: number, radius?: number) => arc(180 - end, -2 * turn(90 - end), radius);
const circle = (start: number, radius?: number) => arc(start, 2 * ((540 - start) % 180 || 180), radius);

function turn(deg: number): number {
  return ((deg % 360) + 360) % 360 || 360;
}

/** The paths for lines of text by the figure's angle. The first line follows the first path, and so on. */
export const PATHS = new Map<string, readonly [adjustDeg: number, pathsOf: (adjustDeg: number) => readonly Path[]]>([
  ["textArchUp", [180, (start) => [archUp(start)]]],
  ["textArchDown", [0, (end) => [archDown(end)]]],
  ["textCircle", [180, (start) => [circle(start)]]],
  ["textButton", [180, (start) => [archUp(start), level, archDown(start - 180)]]],
]);

/** The area over which lines of text are stretched, between its upper and its lower edge. */
export type Ribbon = readonly [upper: Path, lower: Path];

/** The area between two ellipses, one below the other, as on a ring that is seen from above. */
function ring(height: number, sweep: number): Ribbon {
  const around = arc(180, sweep);
  const edge = (middle: number): Path => {
    return (share) => ({ x: around(share).x, y: middle + height * (around(share).y - 0.5) });
  };
  return [edge(height / 2), edge(1 - height / 2)];
}

/** The area across the middle of a button. */
function band(inner: number): Ribbon {
  const halfHeight = (1 - inner) / 4;
  const halfWidth = Math.sqrt(Math.max(inner ** 2 / 4 - halfHeight ** 2, 0));
  const edge = (y: number): Path => {
    return (share) => ({ x: 0.5 + (2 * share - 1) * halfWidth, y });
  };
  return [edge(0.5 - halfHeight), edge(0.5 + halfHeight)];
}

interface RibbonFigure {
  readonly adjust: number;
  /** The default radius of the inner edge, relative to the outer one. */
  readonly inner?: number;
  ribbonsOf(adjust: number, inner: number): readonly Ribbon[];
}

const degrees = (adjust: number) => adjust / ANGLE_UNITS_PER_DEGREE;

export const RIBBONS = new Map<string, RibbonFigure>([
  ["textRingInside", { adjust: 60000, ribbonsOf: (a) => [ring(a / ADJUST_UNITS, 360)] }],
  ["textRingOutside", { adjust: 60000, ribbonsOf: (a) => [ring(a / ADJUST_UNITS, -360)] }],
  ["textArchUpPour", { adjust: HALF_TURN, ribbonsOf: (a, inner) => [[archUp(degrees(a)), archUp(degrees(a), inner)]] }],
  [
    "textArchDownPour",
    { adjust: 0, inner: 0.25, ribbonsOf: (a, inner) => [[archDown(degrees(a), inner), archDown(degrees(a))]] },
  ],
  ["textCirclePour", { adjust: HALF_TURN, ribbonsOf: (a, inner) => [[circle(degrees(a)), circle(degrees(a), inner)]] }],
  [
    "textButtonPour",
    {
      adjust: HALF_TURN,
      ribbonsOf: (a, inner) => [
        [archUp(degrees(a)), archUp(degrees(a), inner)],
        band(inner),
        [archDown(degrees(a) - 180, inner), archDown(degrees(a) - 180)],
      ],
    },
  ],
]);
