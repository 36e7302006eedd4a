/** The text rectangles of preset shapes, which the format defines inside each outline. */
import type { Sides } from "../sides.ts";
import { blockArrow } from "./block-arrow.ts";
import { parametricAngle } from "./path-builder.ts";
import { type AdjustValues, ellipsePoint, type PresetFrame, presetFrame, transposedFrame } from "./preset-frame.ts";

/** Edges in box pixels. */
type TextRect = readonly [left: number, top: number, right: number, bottom: number];
type TextRectOf = (frame: PresetFrame) => TextRect;

/** The distance of a square inside a quarter circle from the circle's corner, in radii. */
const ROUND_CORNER = 1 - Math.SQRT1_2;

const inset =
  (distance: (frame: PresetFrame) => number): TextRectOf =>
  (frame) => {
    const d = distance(frame);
    return [d, d, frame.w - d, frame.h - d];
  };

/** Fractions of the box. */
const within =
  (left: number, top: number, right: number, bottom: number): TextRectOf =>
  ({ w, h }) => [left * w, top * h, right * w, bottom * h];

/** Centred, with half its sides as shares of the half box. */
const centred = (across: number, down = across): TextRectOf =>
  within((1 - across) / 2, (1 - down) / 2, (1 + across) / 2, (1 + down) / 2);

const transposed =
  (rectOf: TextRectOf): TextRectOf =>
  (frame) => {
    const [left, top, right, bottom] = rectOf(transposedFrame(frame));
    return [top, left, bottom, right];
  };

const round = centred(Math.SQRT1_2);
const star =
  (reach: number, fallback: number): TextRectOf =>
  (frame) =>
    centred(reach * 2 * frame.pin("adj", fallback, 0.5))(frame);
const roundCorner = (name: string) => inset(({ ss, pin }) => ROUND_CORNER * ss * pin(name, 16667, 0.5));

/** The text reaches into the head for as long as the head is no narrower than the shaft. */
const rightArrow: TextRectOf = (frame) => {
  const { head, y1, y2 } = blockArrow(frame, frame.w);
  return [0, y1, frame.w - head + (head * y1) / frame.vc, y2];
};
const stripedRightArrow: TextRectOf = (frame) => {
  const [, top, right, bottom] = rightArrow(frame);
  return [(5 * frame.ss) / 32, top, right, bottom];
};
const leftArrow: TextRectOf = (frame) => {
  const [, top, right, bottom] = rightArrow(frame);
  return [frame.w - right, top, frame.w, bottom];
};
const leftRightArrow: TextRectOf = (frame) => {
  const { head, y1, y2 } = blockArrow(frame, frame.hc);
  const left = head - (head * y1) / frame.vc;
  return [left, y1, frame.w - left, y2];
};

const quadArrow: TextRectOf = ({ w, ss, vc, frac }) => {
  const [halfShaft, halfHead] = [(ss * frac("adj1", 22500)) / 2, ss * frac("adj2", 22500)];
  const left = halfHead > 0 ? (ss * frac("adj3", 22500) * halfShaft) / halfHead : 0;
  return [left, vc - halfShaft, w - left, vc + halfShaft];
};

/** The box of a callout whose arrow points away from it. */
const rightArrowCallout: TextRectOf = ({ w, h, fracU }) => [0, 0, w * Math.min(fracU("adj4", 64977), 1), h];
const leftArrowCallout: TextRectOf = ({ w, h, fracU }) => [w * (1 - Math.min(fracU("adj4", 64977), 1)), 0, w, h];

function triangle({ w, h, vc, frac }: PresetFrame): TextRect {
  const left = (w * frac("adj", 50000)) / 2;
  return [left, vc, left + w / 2, h];
}

function parallelogram({ w, h, ss, pin }: PresetFrame): TextRect {
  const share = (1 + (5 * ss * pin("adj", 25000, w / ss)) / w) / 12;
  return [share * w, share * h, (1 - share) * w, (1 - share) * h];
}

function trapezoid({ w, h, ss, pin }: PresetFrame): TextRect {
  const share = (2 * ss * pin("adj", 25000, w / ss / 2)) / w / 3;
  return [share * w, share * h, (1 - share) * w, h];
}

function hexagon({ w, h, ss, pin }: PresetFrame): TextRect {
  const slant = (4 * ss * pin("adj", 25000, w / ss / 2)) / w;
  const share = (slant > 1 ? 1 + 3 * slant : 2 + 2 * slant) / 24;
  return [share * w, share * h, (1 - share) * w, (1 - share) * h];
}

function chevron({ w, h, ss, pin }: PresetFrame): TextRect {
  const point = ss * pin("adj", 50000, w / ss);
  return w > 2 * point ? [point, 0, w - point, h] : [0, 0, w, h];
}

function homePlate({ w, h, ss, pin }: PresetFrame): TextRect {
  return [0, 0, w - (ss * pin("adj", 50000, w / ss)) / 2, h];
}

function plus({ w, h, ss, pin }: PresetFrame): TextRect {
  const notch = ss * pin("adj", 25000, 0.5);
  return w > h ? [0, notch, w, h - notch] : [notch, 0, w - notch, h];
}

function snippedTop({ w, h, ss, pin }: PresetFrame): TextRect {
  const [top, bottom] = [ss * pin("adj1", 16667, 0.5), ss * pin("adj2", 0, 0.5)];
  const side = Math.max(top, bottom) / 2;
  return [side, top / 2, w - side, h - bottom / 2];
}

function roundedTop({ w, h, ss, pin }: PresetFrame): TextRect {
  const [top, bottom] = [ROUND_CORNER * ss * pin("adj1", 16667, 0.5), ROUND_CORNER * ss * pin("adj2", 0, 0.5)];
  const side = Math.max(top, bottom);
  return [side, top, w - side, h - bottom];
}

function star5(frame: PresetFrame): TextRect {
  const reach = frame.pin("adj", 19098, 0.5);
  return within(0.5 - reach, 0.5528 - 0.8944 * reach, 0.5 + reach, 0.5528 + 1.1056 * reach)(frame);
}

function star6(frame: PresetFrame): TextRect {
  const reach = 2 * frame.pin("adj", 28868, 0.5);
  return centred(1.1547 * reach, 0.866 * reach)(frame);
}

function can({ w, h, ss, pin }: PresetFrame): TextRect {
  const lid = ss * pin("adj", 25000, h / ss / 2);
  return [0, lid, w, h - lid / 2];
}

function cube({ w, h, ss, frac }: PresetFrame): TextRect {
  const depth = ss * frac("adj", 25000);
  return [0, depth, w - depth, h];
}

function bracePair({ w, h, ss, pin }: PresetFrame): TextRect {
  const curl = ss * pin("adj", 8333, 0.25);
  const side = (1 + ROUND_CORNER) * curl;
  return [side, ROUND_CORNER * curl, w - side, h - ROUND_CORNER * curl];
}

function horizontalScroll({ w, h, ss, pin }: PresetFrame): TextRect {
  const roll = ss * pin("adj", 12500, 0.25);
  return [roll, roll, w - roll / 2, h - roll];
}

const wave =
  (fallback: number, highest: number): TextRectOf =>
  ({ w, h, pin }) => {
    const crest = 2 * h * pin("adj1", fallback, highest);
    return [0, crest, w, h - crest];
  };

/** A banner's middle, below its folds. */
function ribbon({ w, h, hc, pin }: PresetFrame): TextRect {
  const half = (w * pin("adj2", 50000, 0.75)) / 2;
  return [hc - half, h * pin("adj1", 16667, 0.33333), hc + half, h];
}

function ribbon2(frame: PresetFrame): TextRect {
  const [left, top, right] = ribbon(frame);
  return [left, 0, right, frame.h - top];
}

/** The text rectangle between the notch and the tip of an arrow whose tail is not straight. */
const notchedRightArrow: TextRectOf = (frame) => {
  const { head, shaft, y1, y2 } = blockArrow(frame, frame.w);
  const notch = (head * shaft) / frame.h;
  return [notch, y1, frame.w - head + notch, y2];
};

/** The lower arms of a wide shape, or the upright arm of a tall one. */
function corner({ w, h, ss, pin }: PresetFrame): TextRect {
  return w > h ? [0, h - ss * pin("adj1", 50000, h / ss), w, h] : [0, 0, ss * pin("adj2", 50000, w / ss), h];
}

/** The shaft of an arrow with several heads, from where the one on its left is as wide as itself. */
function armToLeft({ h, ss, pin }: PresetFrame, longestHead: (halfHead: number) => number) {
  const halfHead = pin("adj2", 25000, 0.5);
  const halfShaft = pin("adj1", 25000, 2 * halfHead) / 2;
  const head = pin("adj3", 25000, longestHead(halfHead));
  const left = halfHead > 0 ? (ss * halfShaft * head) / halfHead : 0;
  const middle = h - ss * halfHead;
  return { left, top: middle - ss * halfShaft, bottom: middle + ss * halfShaft, halfHead: ss * halfHead };
}

function leftUpArrow(frame: PresetFrame): TextRect {
  const { left, top, bottom, halfHead } = armToLeft(frame, (half) => 1 - 2 * half);
  return [left, top, frame.w - halfHead, bottom];
}

function leftRightUpArrow(frame: PresetFrame): TextRect {
  const { left, top, bottom } = armToLeft(frame, (half) => 0.5 - half);
  return [left, top, frame.w - left, bottom];
}

function bentUpArrow({ w, h, ss, pin }: PresetFrame): TextRect {
  const shaft = ss * pin("adj1", 25000, 0.5);
  return [0, h - shaft, w - ss * pin("adj2", 25000, 0.5) + shaft / 2, h];
}

/** A square inside the circle on whose outer edge the arrow runs. */
function circularArrow(frame: PresetFrame): TextRect {
  const { w, h, ss, pin } = frame;
  const halfHead = pin("adj5", 12500, 0.25);
  const outside = ss * (2 * halfHead - pin("adj1", 12500, 2 * halfHead));
  return centred(Math.SQRT1_2 * (1 - outside / w), Math.SQRT1_2 * (1 - outside / h))(frame);
}

function moon({ w, h, pin }: PresetFrame): TextRect {
  const waist = pin("adj", 50000, 0.875);
  const left = ROUND_CORNER * waist;
  const half = Math.sqrt(1 - (1 - left) ** 2) / 2;
  return [left * w, (0.5 - half) * h, waist * w, (0.5 + half) * h];
}

/** The room that a bracket or brace embraces begins where its curve has turned by half. */
const bracket =
  (left: number, right: number, highestCurl: (frame: PresetFrame) => number, name: string): TextRectOf =>
  (frame) => {
    const curl = ROUND_CORNER * frame.ss * frame.pin(name, 8333, highestCurl(frame));
    return [left * frame.w, curl, right * frame.w, frame.h - curl];
  };
const halfHeight = ({ h, ss }: PresetFrame) => h / ss / 2;
const halfArm = ({ h, ss, frac }: PresetFrame) => {
  const tip = frac("adj2", 50000);
  return (Math.min(tip, 1 - tip) * h) / ss / 2;
};

/** A curved banner's middle, down to where its lower edge meets the folds. */
function ellipseRibbon({ w, h, hc, pin }: PresetFrame): TextRect {
  const top = pin("adj1", 25000, 1);
  const sag = Math.max(pin("adj3", 12500, top), top - (1 - top) / 2);
  const left = hc - (w * Math.max(pin("adj2", 50000, 0.75), 0.25)) / 2;
  const rise = (4 * sag * left * (w - left)) / w ** 2;
  return [left, top * h, w - left, h * (1 - sag + rise)];
}

function ellipseRibbon2(frame: PresetFrame): TextRect {
  const [left, top, right, bottom] = ellipseRibbon(frame);
  return [left, frame.h - bottom, right, frame.h - top];
}

function leftRightRibbon({ w, h, ss, pin }: PresetFrame): TextRect {
  const fold = pin("adj3", 16667, 0.33333);
  const half = (h * (pin("adj1", 50000, 1 - fold) + fold)) / 2;
  const head = ss * pin("adj2", 50000, (w * 15) / 32 / ss);
  return [head, h / 2 - half, w - head, h / 2 + half];
}

/** The box around an arc as thick as `thickness`, a fraction of the shorter side. */
function aroundArc({ ss, hc, vc }: PresetFrame, from: number, to: number, thickness: number): TextRect {
  const swing = (to - from + 360) % 360 || 360;
  const turns = [0, 90, 180, 270].filter((deg) => (deg - from + 360) % 360 <= swing);
  const on = (rx: number, ry: number) => (deg: number) => ellipsePoint(hc, vc, rx, ry, parametricAngle(deg, rx, ry));
  const inner = [from, to].map(on(hc - thickness * ss, vc - thickness * ss));
  const points = [...[from, to, ...turns].map(on(hc, vc)), ...inner];
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
}

/** The text rectangles by preset. Presets that aren't listed use the whole box. */
const TEXT_RECTS: ReadonlyMap<string, TextRectOf> = new Map<string, TextRectOf>([
  ...[
    "ellipse flowChartConnector flowChartOr flowChartSummingJunction flowChartMagneticTape wedgeEllipseCallout",
    "donut noSmoking smileyFace pie chord teardrop",
  ].flatMap((names) => names.split(" ").map((name): [string, TextRectOf] => [name, round])),
  ["roundRect", roundCorner("adj")],
  ["wedgeRoundRectCallout", roundCorner("adj3")],
  ["flowChartAlternateProcess", inset(({ ss }) => (ROUND_CORNER * ss) / 6)],
  ["bracketPair", roundCorner("adj")],
  ["bracePair", bracePair],
  ["round1Rect", ({ w, h, ss, pin }) => [0, 0, w - ROUND_CORNER * ss * pin("adj", 16667, 0.5), h]],
  ["round2SameRect", roundedTop],
  [
    "round2DiagRect",
    inset(({ ss, pin }) => ROUND_CORNER * ss * Math.max(pin("adj1", 16667, 0.5), pin("adj2", 0, 0.5))),
  ],
  [
    "snip1Rect",
    ({ w, h, ss, pin }) => [0, (ss * pin("adj", 16667, 0.5)) / 2, w - (ss * pin("adj", 16667, 0.5)) / 2, h],
  ],
  [
    "snipRoundRect",
    ({ w, h, ss, pin }) => {
      const round = ROUND_CORNER * ss * pin("adj1", 16667, 0.5);
      return [round, round, w - (ss * pin("adj2", 16667, 0.5)) / 2, h];
    },
  ],
  ["snip2SameRect", snippedTop],
  ["snip2DiagRect", inset(({ ss, pin }) => (ss * Math.max(pin("adj1", 0, 0.5), pin("adj2", 16667, 0.5))) / 2)],
  ["plaque", inset(({ ss, pin }) => Math.SQRT1_2 * ss * pin("adj", 16667, 0.5))],
  ["bevel", inset(({ ss, pin }) => ss * pin("adj", 12500, 0.5))],
  ["frame", inset(({ ss, pin }) => ss * pin("adj1", 12500, 0.5))],
  ["octagon", inset(({ ss, pin }) => (ss * pin("adj", 29289, 0.5)) / 2)],
  ["foldedCorner", ({ w, h, ss, pin }) => [0, 0, w, h - ss * pin("adj", 16667, 0.5)]],
  ["triangle", triangle],
  ["rtTriangle", within(1 / 12, 7 / 12, 7 / 12, 11 / 12)],
  ["parallelogram", parallelogram],
  ["trapezoid", trapezoid],
  ["diamond", centred(0.5)],
  ["pentagon", within(0.191, 0.236, 0.809, 1)],
  ["hexagon", hexagon],
  ["heptagon", within(0.099, 0.198, 0.901, 0.802)],
  ["decagon", within(0.095, 0.191, 0.905, 0.809)],
  ["dodecagon", centred(0.732)],
  ["plus", plus],
  [
    "mathPlus",
    ({ ss, vc, frac, ...frame }) => {
      const half = (ss * frac("adj1", 23520)) / 2;
      return [0.13255 * frame.w, vc - half, 0.86745 * frame.w, vc + half];
    },
  ],
  ["gear6", centred(0.5)],
  ["gear9", centred(0.55)],
  ["can", can],
  ["cube", cube],
  ["heart", within(1 / 6, 1 / 4, 5 / 6, 2 / 3)],
  ["cloud", within(0.138, 0.151, 0.791, 0.803)],
  ["cloudCallout", within(0.138, 0.151, 0.791, 0.803)],
  ["sun", (frame) => centred(Math.SQRT1_2 * (1 - 2 * frame.pin("adj", 25000, 0.46875)))(frame)],
  ["lightningBolt", within(0.405, 0.344, 0.644, 0.661)],
  ["irregularSeal1", within(0.214, 0.293, 0.773, 0.645)],
  ["irregularSeal2", within(0.249, 0.295, 0.678, 0.738)],
  ["star4", star(Math.SQRT1_2, 12500)],
  ["star5", star5],
  ["star6", star6],
  ["star7", star(Math.SQRT1_2, 34601)],
  ["star8", star(0.924, 37500)],
  ["star10", star(Math.SQRT1_2, 42533)],
  ...["star12", "star16", "star24", "star32"].map((name): [string, TextRectOf] => [name, star(Math.SQRT1_2, 37500)]),
  ["ribbon", ribbon],
  ["ribbon2", ribbon2],
  ["horizontalScroll", horizontalScroll],
  ["verticalScroll", transposed(horizontalScroll)],
  ["wave", wave(12500, 0.2)],
  ["doubleWave", wave(6250, 0.125)],
  ["homePlate", homePlate],
  ["chevron", chevron],
  ["rightArrow", rightArrow],
  ["leftArrow", leftArrow],
  ["notchedRightArrow", notchedRightArrow],
  ["stripedRightArrow", stripedRightArrow],
  ["upArrow", transposed(leftArrow)],
  ["downArrow", transposed(rightArrow)],
  ["leftRightArrow", leftRightArrow],
  ["quadArrow", quadArrow],
  ["upDownArrow", transposed(leftRightArrow)],
  ["rightArrowCallout", rightArrowCallout],
  ["leftArrowCallout", leftArrowCallout],
  ["upArrowCallout", transposed(leftArrowCallout)],
  ["downArrowCallout", transposed(rightArrowCallout)],
  ["flowChartPredefinedProcess", within(1 / 8, 0, 7 / 8, 1)],
  ["flowChartInternalStorage", within(1 / 8, 1 / 8, 1, 1)],
  ["flowChartDocument", within(0, 0, 1, 0.802)],
  ["flowChartMultidocument", within(0, 0.17, 0.861, 0.962)],
  ["flowChartTerminator", within(0.047, 0.146, 0.953, 0.854)],
  ["flowChartPreparation", within(0.2, 0, 0.8, 1)],
  ["flowChartManualInput", within(0, 0.2, 1, 1)],
  ["flowChartManualOperation", within(0.2, 0, 0.8, 1)],
  ["flowChartInputOutput", within(0.2, 0, 0.8, 1)],
  ["flowChartOffpageConnector", within(0, 0, 1, 0.8)],
  ["flowChartPunchedCard", within(0, 0.2, 1, 1)],
  ["flowChartPunchedTape", within(0, 0.2, 1, 0.8)],
  ["flowChartDecision", centred(0.5)],
  ["flowChartCollate", centred(0.5)],
  ["flowChartSort", centred(0.5)],
  ["flowChartExtract", within(1 / 4, 1 / 2, 3 / 4, 1)],
  ["flowChartMerge", within(1 / 4, 0, 3 / 4, 1 / 2)],
  ["flowChartOnlineStorage", within(1 / 6, 0, 5 / 6, 1)],
  ["flowChartDelay", within(0, 0.146, 0.854, 0.854)],
  ["flowChartMagneticDisk", within(0, 1 / 3, 1, 5 / 6)],
  ["flowChartMagneticDrum", within(1 / 6, 0, 2 / 3, 1)],
  ["flowChartDisplay", within(1 / 6, 0, 5 / 6, 1)],
  ["flowChartOfflineStorage", within(1 / 4, 0, 3 / 4, 1 / 2)],
  ["corner", corner],
  [
    "diagStripe",
    (frame) => within(0, 0, (1 + frame.frac("adj", 50000)) / 2, (1 + frame.frac("adj", 50000)) / 2)(frame),
  ],
  ["leftUpArrow", leftUpArrow],
  ["leftRightUpArrow", leftRightUpArrow],
  ["bentUpArrow", bentUpArrow],
  ...["circularArrow", "leftCircularArrow", "leftRightCircularArrow"].map((name): [string, TextRectOf] => [
    name,
    circularArrow,
  ]),
  ["leftRightArrowCallout", (frame) => centred(frame.frac("adj4", 48123), 1)(frame)],
  ["upDownArrowCallout", (frame) => centred(1, frame.frac("adj4", 48123))(frame)],
  ["quadArrowCallout", (frame) => centred(frame.frac("adj4", 48123))(frame)],
  ["moon", moon],
  ["pieWedge", within(ROUND_CORNER, ROUND_CORNER, 1, 1)],
  [
    "blockArc",
    (frame) => aroundArc(frame, frame.ang("adj1", 10800000), frame.ang("adj2", 0), frame.pin("adj3", 25000, 0.5)),
  ],
  ["arc", (frame) => aroundArc(frame, frame.ang("adj1", 16200000), frame.ang("adj2", 0), 0)],
  ["leftBracket", bracket(ROUND_CORNER, 1, halfHeight, "adj")],
  ["rightBracket", bracket(0, Math.SQRT1_2, halfHeight, "adj")],
  ["leftBrace", bracket(1 - Math.SQRT1_2 / 2, 1, halfArm, "adj1")],
  ["rightBrace", bracket(0, Math.SQRT1_2 / 2, halfArm, "adj1")],
  ["ellipseRibbon", ellipseRibbon],
  ["ellipseRibbon2", ellipseRibbon2],
  ["leftRightRibbon", leftRightRibbon],
]);

/** The distances of a preset's text from the sides of its box, in pixels. Undefined if it may fill the box. */
export function presetTextMargins(
  preset: string | undefined,
  { w, h }: { w: number; h: number },
  adjust?: AdjustValues,
): Sides | undefined {
  const rectOf = TEXT_RECTS.get(preset ?? "");
  if (!rectOf || w <= 0 || h <= 0) return undefined;
  const [left, top, right, bottom] = rectOf(presetFrame(w, h, adjust));
  return { l: left, t: top, r: w - right, b: h - bottom };
}
