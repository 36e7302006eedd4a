/** Interprets the drawing operators of a page: its letters, lines, coloured areas and pictures. */
import { OPS, type PDFPageProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { type Box, boxOf, type Matrix, matrixOf, START, within } from "./geometry.ts";
import { INVISIBLE, type Letter, Letters, type Script } from "./letters.ts";
import { type Outline, rectangleOf } from "./outlines.ts";
import { signReader } from "./signs.ts";

/** Positions are those of the PDF, where y grows upwards. */
export interface Drawing {
  readonly letters: readonly Letter[];
  /** Filled rectangles, such as the coloured cells of a table. */
  readonly areas: readonly Box[];
  readonly outlines: readonly Outline[];
  /** The places of the pictures. Each matrix maps the unit square to one of them. */
  readonly pictures: readonly Matrix[];
  /** Whether most of the text is invisible. Programs for text recognition put such text over a scan. */
  readonly isTextHidden: boolean;
}

interface Annotation {
  readonly id: string;
  readonly subtype: string;
}

interface State extends Script {
  readonly matrix: Matrix;
  /** The clipping area. Nothing is drawn outside of it. */
  readonly clip: Box;
  readonly isInTransparentGroup: boolean;
  /** The settings for transparency, by their names in the PDF. */
  readonly look: Readonly<Record<string, unknown>>;
  readonly isPattern: boolean;
  readonly leading: number;
  /** The thickness of lines. */
  readonly thickness: number;
}

const EVERYWHERE: Box = { left: -1e6, top: -1e6, right: 1e6, bottom: 1e6 };
const NOWHERE: Box = { left: 0, top: 0, right: 0, bottom: 0 };
/**
 * The minimum size of a background, relative to the page. Scanning programs put one over the text that they have
 * recognised.
 */
const BACKGROUND_SHARE = 0.5;

const FILLS = new Set<number>([
  OPS.fill,
  OPS.eoFill,
  OPS.fillStroke,
  OPS.eoFillStroke,
  OPS.closeFillStroke,
  OPS.closeEOFillStroke,
]);
const STROKES = new Set<number>([
  OPS.stroke,
  OPS.closeStroke,
  OPS.fillStroke,
  OPS.eoFillStroke,
  OPS.closeFillStroke,
  OPS.closeEOFillStroke,
]);

const FIRST_STATE: State = {
  ...{ matrix: START, clip: EVERYWHERE, isInTransparentGroup: false, look: {}, isPattern: false, mode: 0 },
  ...{ font: "", size: 1, letterGap: 0, wordGap: 0, stretch: 1, rise: 0, leading: 0, thickness: 1, ink: "#000000" },
};

/** The changes that operators make to the state. */
const SETTERS: Readonly<Record<number, (...args: readonly unknown[]) => Partial<State>>> = {
  [OPS.setFillRGBColor]: (ink) => ({ isPattern: false, ink: String(ink) }),
  [OPS.setFillColorN]: () => ({ isPattern: true, ink: "" }),
  [OPS.setFillTransparent]: () => ({ isPattern: true, ink: "" }),
  [OPS.setTextRenderingMode]: (mode) => ({ mode: Number(mode) }),
  [OPS.setFont]: (font, size) => ({ font: String(font), size: Number(size) }),
  [OPS.setCharSpacing]: (gap) => ({ letterGap: Number(gap) }),
  [OPS.setWordSpacing]: (gap) => ({ wordGap: Number(gap) }),
  [OPS.setHScale]: (percent) => ({ stretch: Number(percent) / 100 }),
  [OPS.setTextRise]: (rise) => ({ rise: Number(rise) }),
  [OPS.setLineWidth]: (thickness) => ({ thickness: Number(thickness) }),
  [OPS.setLeading]: (leading) => ({ leading: Number(leading) }),
  [OPS.setLeadingMoveText]: (_x, y) => ({ leading: -Number(y) }),
};

/**
 * Interprets a page. Its PDF must have been opened with `skipsPictures`: pictures are recognised by operators that set
 * a place for them, and then draw nothing. Annotations only matter for their letters and for what covers these, since
 * `notes.ts` reads them.
 */
export async function drawingOf(page: PDFPageProxy, annotations: readonly Annotation[]): Promise<Drawing> {
  const { fnArray, argsArray } = await page.getOperatorList();
  // Viewers show the text below a highlight, even if the file doesn't make it transparent.
  const highlights = new Set<unknown>(annotations.filter(({ subtype }) => subtype === "Highlight").map(({ id }) => id));
  const { width, height } = page.getViewport({ scale: 1 });
  const letters = new Letters(BACKGROUND_SHARE * width * height, signReader(page));
  const areas: Box[] = [];
  const outlines: Outline[] = [];
  const pictures: Matrix[] = [];
  const texts = { hidden: 0, shown: 0 };
  const outer: State[] = [];
  let state = FIRST_STATE;
  let isClipping = false;
  // Whether the current operator belongs to the page itself. Annotations come last.
  let isPage = true;
  // Whether the matrix was set, but nothing was drawn since then. It is set for each picture, so a picture was skipped.
  let isMatrixUnused = false;
  const parts: (number | undefined)[] = [];
  let forms = 0;
  for (const [at, operator] of fnArray.entries()) {
    const args: readonly unknown[] = Array.from(argsArray[at] ?? []);
    const change = SETTERS[operator];
    if (change) state = { ...state, ...change(...args) };
    switch (operator) {
      case OPS.save:
        outer.push(state);
        break;
      case OPS.beginGroup:
        outer.push(state);
        state = { ...state, isInTransparentGroup: isTransparent(state), look: {} };
        break;
      case OPS.paintFormXObjectBegin:
        outer.push(state);
        if (args[0]) state = { ...state, matrix: within(state.matrix, matrixOf(args[0] as ArrayLike<unknown>)) };
        state = { ...state, clip: common(state.clip, boxIn(state.matrix, args[1])) };
        isMatrixUnused = false;
        forms++;
        break;
      case OPS.beginAnnotation: {
        outer.push(state);
        const [place, inner] = [args[2], args[3]].map((numbers) => matrixOf(numbers as ArrayLike<unknown>));
        const matrix = within(place ?? START, inner ?? START);
        state = { ...FIRST_STATE, matrix, clip: boxIn(START, args[1]), isInTransparentGroup: highlights.has(args[0]) };
        isPage = false;
        break;
      }
      case OPS.beginMarkedContent:
      case OPS.beginMarkedContentProps:
        // A form has its own numbering, so its texts count as those of the part that contains it.
        parts.push(letters.part);
        if (typeof args[1] === "number" && forms === 0) letters.part = args[1];
        break;
      case OPS.endMarkedContent:
        letters.part = parts.pop();
        break;
      case OPS.restore:
      case OPS.endAnnotation:
      case OPS.endGroup:
      case OPS.paintFormXObjectEnd:
        if (isMatrixUnused) letters.addBackground(boxOf(state.matrix, 0, 0, 1, 1));
        if (isMatrixUnused && isPage) pictures.push(state.matrix);
        isMatrixUnused = false;
        if (operator === OPS.paintFormXObjectEnd) forms--;
        state = outer.pop() ?? state;
        break;
      case OPS.transform:
        state = { ...state, matrix: within(state.matrix, matrixOf(args)) };
        isMatrixUnused = true;
        break;
      case OPS.setGState:
        state = { ...state, look: { ...state.look, ...Object.fromEntries(args[0] as [string, unknown][]) } };
        break;
      case OPS.clip:
      case OPS.eoClip:
        isClipping = true;
        break;
      case OPS.shadingFill:
        // A shading fills the whole clipping area.
        if (state.clip !== EVERYWHERE && isArea(state.clip)) areas.push(state.clip);
        letters.addBackground(state.clip);
        isMatrixUnused = false;
        break;
      case OPS.constructPath: {
        const [painting, [steps], extent] = args as [number, [ArrayLike<number> | null], unknown];
        const outline = steps && { steps, matrix: state.matrix, isStroked: STROKES.has(painting) };
        const area = common(state.clip, (outline && rectangleOf(outline)) ?? NOWHERE);
        if (outline && isPage && (outline.isStroked || FILLS.has(painting))) outlines.push(outline);
        if (FILLS.has(painting) && outline) {
          const isPlain = isArea(area) && !isTransparent(state);
          letters.paint(isPlain ? area : boxIn(state.matrix, extent), isPlain ? state.ink : "");
        }
        if (FILLS.has(painting) && isArea(area)) {
          areas.push(area);
          if (!isTransparent(state)) letters.cover(area);
        }
        if (STROKES.has(painting)) letters.addBackground(lineIn(boxIn(state.matrix, extent), state));
        if (isClipping) state = { ...state, clip: area };
        isClipping = false;
        isMatrixUnused = false;
        break;
      }
      case OPS.beginText:
        letters.moveTo(START);
        break;
      case OPS.setTextMatrix:
        letters.moveTo(matrixOf(args[0] as ArrayLike<unknown>));
        break;
      case OPS.moveText:
      case OPS.setLeadingMoveText:
        letters.moveBy(Number(args[0]), Number(args[1]));
        break;
      case OPS.nextLine:
        letters.moveBy(0, -state.leading);
        break;
      case OPS.showText:
        letters.write(args[0] as readonly unknown[], state.matrix, state);
        if (isPage) texts[state.mode === INVISIBLE ? "hidden" : "shown"]++;
        // These letters become the clipping area. Their shape isn't calculated, so what is drawn there is ignored.
        if (state.mode > INVISIBLE) state = { ...state, clip: NOWHERE };
        isMatrixUnused = false;
    }
  }
  return { letters: letters.all, areas, outlines, pictures, isTextHidden: texts.hidden > texts.shown };
}

function isTransparent({ isInTransparentGroup, isPattern, look }: State): boolean {
  const { ca = 1, BM = "source-over", SMask = false } = look;
  return isInTransparentGroup || isPattern || ca !== 1 || BM !== "source-over" || SMask !== false;
}

function isArea({ left, top, right, bottom }: Box): boolean {
  return left < right && top < bottom;
}

/** The box between two opposite corners. */
function boxIn(matrix: Matrix, corners: unknown): Box {
  const [x1, y1, x2, y2] = Array.from((corners ?? []) as ArrayLike<unknown>, Number);
  return x1 === undefined ? EVERYWHERE : boxOf(matrix, x1, y1 ?? 0, x2 ?? 0, y2 ?? 0);
}

/** The area of a straight line, which can be as thick as a text field. Other paths don't cover anything. */
function lineIn({ left, top, right, bottom }: Box, { matrix, thickness }: State): Box {
  const width = thickness * Math.hypot(matrix[0], matrix[1]);
  if (Math.min(right - left, bottom - top) > width) return NOWHERE;
  return { left: left - width / 2, top: top - width / 2, right: right + width / 2, bottom: bottom + width / 2 };
}

function common(one: Box, other: Box): Box {
  return {
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  };
}
