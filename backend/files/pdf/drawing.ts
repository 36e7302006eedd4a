/** What a page draws besides text: the ruling lines of tables, pictures, and small shapes such as tick boxes. */
import { OPS, type PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Box, boxOf, type Matrix, matrixOf, placed, within } from "./geometry.ts";
import { LARGEST_BOX, type Shape } from "./ticks.ts";

export interface Drawing {
  readonly rules: readonly Box[];
  readonly pictures: readonly Box[];
  readonly shapes: readonly Shape[];
  /** Whether most of the text is invisible. Programs that recognise letters lay it over a scan. */
  readonly isTextHidden: boolean;
}

/** In points. A thicker line is a coloured area. */
const MAX_RULE_WIDTH = 2.5;
const MIN_RULE_LENGTH = 5;
/** In points. Smaller pictures are bullets and icons. */
const MIN_PICTURE = { height: 12, width: 24 };
/** The strips into which programs cut a picture. */
const MAX_SEAM = 1;
const INVISIBLE = 3;
/** How far from its middle the outline of a circle is at least, and that of a box with round corners, in radii. */
const ON_CIRCLE = 0.95;
const ROUND_CORNERS = 1.1;
/** In numbers. */
const LONGEST_SHAPE = 1000;

/** How many numbers follow each path command, which is itself a number. The last two are its end point. */
const PATH_STEPS = [2, 2, 6, 4, 0] as const;
const [MOVE, LINE, , , CLOSE] = [0, 1, 2, 3, 4] as const;

const FILLS = new Set<number>([OPS.fill, OPS.eoFill]);
const STROKES = new Set<number>([
  OPS.stroke,
  OPS.closeStroke,
  OPS.fillStroke,
  OPS.eoFillStroke,
  OPS.closeFillStroke,
  OPS.closeEOFillStroke,
]);

/**
 * Expects a page of a PDF that was opened with `skipsPictures`, and finds pictures by the places that they left empty.
 */
export async function drawingOf(page: PDFPageProxy, start: Matrix): Promise<Drawing> {
  const { fnArray, argsArray } = await page.getOperatorList();
  const rules: Box[] = [];
  const pictures: Box[] = [];
  const shapes: Shape[] = [];
  const outer: { readonly matrix: Matrix; readonly isHidden: boolean }[] = [];
  let matrix = start;
  let isHidden = false;
  // A picture fills the unit square, so a matrix is set for it. When nothing is drawn after that, a picture was left
  // out.
  let isMatrixUnused = false;
  const notePicture = () => {
    if (isMatrixUnused) pictures.push(boxOf(matrix, 0, 0, 1, 1));
    isMatrixUnused = false;
  };
  const texts = { hidden: 0, shown: 0 };
  for (const [at, operator] of fnArray.entries()) {
    const args: unknown = argsArray[at];
    // `notes.ts` reads the annotations, and they come last.
    if (operator === OPS.beginAnnotation) break;
    switch (operator) {
      case OPS.save:
        outer.push({ matrix, isHidden });
        break;
      case OPS.restore:
      case OPS.paintFormXObjectEnd:
        notePicture();
        ({ matrix, isHidden } = outer.pop() ?? { matrix: start, isHidden: false });
        break;
      case OPS.paintFormXObjectBegin:
        outer.push({ matrix, isHidden });
        if (Array.isArray(args) && args[0]) matrix = within(matrix, matrixOf(args[0]));
        isMatrixUnused = false;
        break;
      case OPS.transform:
        if (Array.isArray(args)) matrix = within(matrix, matrixOf(args));
        isMatrixUnused = true;
        break;
      case OPS.constructPath: {
        isMatrixUnused = false;
        const [painting, [path]] = args as [number, [ArrayLike<number> | null]];
        if (!path) break;
        for (const rule of rulesOf(path, matrix, STROKES.has(painting), FILLS.has(painting))) rules.push(rule);
        const isStroked = STROKES.has(painting);
        if (isStroked || FILLS.has(painting)) shapes.push(...smallShape(path, matrix, isStroked));
        break;
      }
      case OPS.setTextRenderingMode:
        isHidden = Array.isArray(args) && args[0] === INVISIBLE;
        break;
      case OPS.showText:
        texts[isHidden ? "hidden" : "shown"]++;
        isMatrixUnused = false;
        break;
      case OPS.shadingFill:
        isMatrixUnused = false;
    }
  }
  return { rules, pictures: wholePictures(pictures), shapes, isTextHidden: texts.hidden > texts.shown };
}

function wholePictures(parts: readonly Box[]): Box[] {
  const whole: Box[] = [];
  for (const part of parts) {
    const above = whole.at(-1);
    const isStrip =
      above &&
      Math.abs(above.left - part.left) <= MAX_SEAM &&
      Math.abs(above.right - part.right) <= MAX_SEAM &&
      Math.min(Math.abs(above.bottom - part.top), Math.abs(part.bottom - above.top)) <= MAX_SEAM;
    if (isStrip)
      whole[whole.length - 1] = {
        ...above,
        top: Math.min(above.top, part.top),
        bottom: Math.max(above.bottom, part.bottom),
      };
    else whole.push(part);
  }
  return whole.filter(
    ({ left, top, right, bottom }) => right - left >= MIN_PICTURE.width && bottom - top >= MIN_PICTURE.height,
  );
}

function* rulesOf(path: ArrayLike<number>, matrix: Matrix, isStroked: boolean, isFilled: boolean): Generator<Box> {
  if (!isStroked && !isFilled) return;
  let [points, isStraight]: [(readonly [number, number])[], boolean] = [[], true];
  const finished = function* (): Generator<Box> {
    if (isStroked)
      for (const [at, [x, y]] of points.entries()) {
        const [x0, y0] = points[at - 1] ?? [x, y];
        const line = { left: Math.min(x, x0), top: Math.min(y, y0), right: Math.max(x, x0), bottom: Math.max(y, y0) };
        if (isRule(line)) yield line;
      }
    else if (isStraight && points.length > 1 && points.length <= LONGEST_SHAPE) {
      const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
      const area = { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
      if (isRule(area)) yield area;
    }
    [points, isStraight] = [[], true];
  };
  for (let at = 0; at < path.length; ) {
    const step = path[at] ?? CLOSE;
    const count = PATH_STEPS[step] ?? 0;
    if (step === MOVE) yield* finished();
    if (step === CLOSE && points[0]) points.push(points[0]);
    if (count > 0) points.push(placed(matrix, path[at + count - 1] ?? 0, path[at + count] ?? 0));
    if (step !== MOVE && step !== LINE && step !== CLOSE) isStraight = false;
    at += count + 1;
  }
  yield* finished();
}

/** Where the steps of a path end. Gives nothing for a long path, such as a map: that is no simple shape. */
export function pointsOf(path: ArrayLike<number>, matrix: Matrix): (readonly [x: number, y: number])[] {
  const points: (readonly [number, number])[] = [];
  if (path.length > LONGEST_SHAPE) return points;
  for (let at = 0; at < path.length; ) {
    const count = PATH_STEPS[path[at] ?? CLOSE] ?? 0;
    if (count > 0) points.push(placed(matrix, path[at + count - 1] ?? 0, path[at + count] ?? 0));
    at += count + 1;
  }
  return points;
}

/** Gives nothing for a large shape, nor for a coloured area unless it is round: most of these are ruling lines. */
function smallShape(path: ArrayLike<number>, matrix: Matrix, isStroked: boolean): Shape[] {
  const points = pointsOf(path, matrix);
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const [left, top, right, bottom] = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  if (points.length === 0 || !(Math.max(right - left, bottom - top) <= LARGEST_BOX)) return [];
  const isFrame =
    points.length >= 4 &&
    points.every(([x, y], at) => {
      const [x0, y0] = points[at - 1] ?? [x, y];
      return Math.abs(x - x0) < 0.1 || Math.abs(y - y0) < 0.1;
    });
  const reach = Math.min(
    ...points.map(([x, y]) =>
      Math.hypot((2 * x - left - right) / (right - left), (2 * y - top - bottom) / (bottom - top)),
    ),
  );
  const isRound = !isFrame && points.length >= 5 && reach > ON_CIRCLE;
  const isCircle = isRound && reach < ROUND_CORNERS;
  return isStroked || isRound ? [{ left, top, right, bottom, isFrame, isRound, isCircle, isStroked }] : [];
}

function isRule({ left, top, right, bottom }: Box): boolean {
  const sides = [right - left, bottom - top];
  return Math.min(...sides) <= MAX_RULE_WIDTH && Math.max(...sides) >= MIN_RULE_LENGTH;
}
