/** Draws the pictures of a PDF's page where they stand. A scan is one of them, or several strips; nothing else is drawn. */
import { OPS, type PDFPageProxy } from "pdfjs-serverless";
import { encodePng } from "../../pptx-runtime/file/index.ts";
import { isPlainRecord } from "../../shared/index.ts";

/** Models see no more of a picture. */
const LONGEST_SIDE = 1568;
const CHANNELS = 3;
/** Per pixel and direction, so that fine strokes don't fall through. */
const MAX_SAMPLES = 4;
/** Paper is never quite white, and what speckles it costs more bytes than the words do. */
const LEVEL_MASK = 0xf0;

/** Maps x and y as `a*x + c*y + e` and `b*x + d*y + f`. */
type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

interface Picture {
  readonly width: number;
  readonly height: number;
  readonly data: Uint8Array;
  /** 1: a bit for each pixel; 2: red, green and blue; 3: these and how opaque. */
  readonly kind: 1 | 2 | 3;
  /** Its dark pixels are drawn, and nothing else. */
  readonly isMask: boolean;
}

/** PNG; nothing where the page has no picture. */
export async function pagePicture(page: PDFPageProxy): Promise<Buffer | undefined> {
  const natural = page.getViewport({ scale: 1 });
  const scale = LONGEST_SIDE / Math.max(natural.width, natural.height);
  const viewport = page.getViewport({ scale });
  const [width, height] = [Math.round(viewport.width), Math.round(viewport.height)];
  const data = new Uint8Array(width * height * CHANNELS).fill(255);
  let count = 0;
  for (const [picture, matrix] of await picturesOf(page, matrixOf(viewport.transform))) {
    draw(picture, matrix, { data, width, height });
    count++;
  }
  if (count === 0) return undefined;
  for (let at = 0; at < data.length; at++) {
    const value = data[at] ?? 0;
    data[at] = (value & LEVEL_MASK) | (value >> 4);
  }
  return Buffer.from(encodePng({ width, height, channels: CHANNELS, data }));
}

async function picturesOf(page: PDFPageProxy, start: Matrix): Promise<[Picture, Matrix][]> {
  const { fnArray, argsArray } = await page.getOperatorList();
  const found: [Picture, Matrix][] = [];
  const outer: Matrix[] = [];
  let matrix = start;
  for (const [at, operator] of fnArray.entries()) {
    const args: unknown[] = [argsArray[at] ?? []].flat();
    switch (operator) {
      case OPS.save:
        outer.push(matrix);
        break;
      case OPS.restore:
      case OPS.paintFormXObjectEnd:
        matrix = outer.pop() ?? start;
        break;
      case OPS.paintFormXObjectBegin:
        outer.push(matrix);
        if (Array.isArray(argsArray[at]?.[0])) matrix = within(matrix, matrixOf(argsArray[at][0]));
        break;
      case OPS.transform:
        matrix = within(matrix, matrixOf(args));
        break;
      case OPS.paintImageXObject:
      case OPS.paintInlineImageXObject:
      case OPS.paintImageMaskXObject: {
        const picture = await pictureOf(page, args[0], operator === OPS.paintImageMaskXObject);
        if (picture) found.push([picture, matrix]);
      }
    }
  }
  return found;
}

async function pictureOf(page: PDFPageProxy, given: unknown, isMask: boolean): Promise<Picture | undefined> {
  const named = isPlainRecord(given) && typeof given.data === "string" ? given.data : given;
  const image: unknown = typeof named === "string" ? await objectOf(page, named) : named;
  if (!isPlainRecord(image)) return undefined;
  const { width, height, data, kind = 1 } = image;
  if (typeof width !== "number" || typeof height !== "number") return undefined;
  if (!(data instanceof Uint8Array || data instanceof Uint8ClampedArray)) return undefined;
  if (kind !== 1 && kind !== 2 && kind !== 3) return undefined;
  return { width, height, data: new Uint8Array(data.buffer, data.byteOffset, data.length), kind, isMask };
}

/** Pictures that several pages share lie elsewhere. */
function objectOf({ objs, commonObjs }: PDFPageProxy, name: string): Promise<unknown> {
  return new Promise((resolve) => (name.startsWith("g_") ? commonObjs : objs).get(name, resolve));
}

interface Canvas {
  readonly data: Uint8Array;
  readonly width: number;
  readonly height: number;
}

/** A picture fills the square from 0 to 1, which the matrix puts in its place; its first row is at the top. */
function draw(picture: Picture, matrix: Matrix, { data, width, height }: Canvas): void {
  const [a, b, c, d, e, f] = matrix;
  const area = a * d - b * c;
  if (!area) return;
  const xs = [e, e + a, e + c, e + a + c];
  const ys = [f, f + b, f + d, f + b + d];
  const across = (Math.max(Math.abs(d), Math.abs(c)) / Math.abs(area)) * picture.width;
  const down = (Math.max(Math.abs(a), Math.abs(b)) / Math.abs(area)) * picture.height;
  const samples = Math.min(MAX_SAMPLES, Math.max(1, Math.ceil(Math.max(across, down))));
  const all = samples * samples;
  const [left, right] = [Math.max(0, Math.floor(Math.min(...xs))), Math.min(width, Math.ceil(Math.max(...xs)))];
  const [top, bottom] = [Math.max(0, Math.floor(Math.min(...ys))), Math.min(height, Math.ceil(Math.max(...ys)))];
  const colourAt = COLOURS[picture.kind];
  for (let y = top; y < bottom; y++) {
    for (let x = left; x < right; x++) {
      let [red, green, blue, drawn] = [0, 0, 0, 0];
      for (let sample = 0; sample < all; sample++) {
        const dx = x + ((sample % samples) + 0.5) / samples - e;
        const dy = y + (Math.floor(sample / samples) + 0.5) / samples - f;
        const column = Math.floor(((d * dx - c * dy) / area) * picture.width);
        const row = Math.floor((1 - (a * dy - b * dx) / area) * picture.height);
        if (column < 0 || column >= picture.width || row < 0 || row >= picture.height) continue;
        const colour = colourAt(picture, column, row);
        if (picture.isMask && colour > 0) continue;
        red += colour >> 16;
        green += (colour >> 8) & 255;
        blue += colour & 255;
        drawn++;
      }
      if (drawn === 0) continue;
      const at = (y * width + x) * CHANNELS;
      const bare = all - drawn;
      data[at] = (red + bare * (data[at] ?? 0)) / all;
      data[at + 1] = (green + bare * (data[at + 1] ?? 0)) / all;
      data[at + 2] = (blue + bare * (data[at + 2] ?? 0)) / all;
    }
  }
}

type ColourAt = (picture: Picture, column: number, row: number) => number;

const byBytes =
  (size: number): ColourAt =>
  ({ width, data }, column, row) => {
    const at = (row * width + column) * size;
    return ((data[at] ?? 0) << 16) | ((data[at + 1] ?? 0) << 8) | (data[at + 2] ?? 0);
  };

const COLOURS: Readonly<Record<Picture["kind"], ColourAt>> = {
  1({ width, data }, column, row) {
    const byte = data[row * ((width + 7) >> 3) + (column >> 3)] ?? 0;
    return (byte >> (7 - (column & 7))) & 1 ? 0xffffff : 0;
  },
  2: byBytes(3),
  3: byBytes(4),
};

function matrixOf([a, b, c, d, e, f]: readonly unknown[]): Matrix {
  return [Number(a), Number(b), Number(c), Number(d), Number(e), Number(f)];
}

function within([a, b, c, d, e, f]: Matrix, [a2, b2, c2, d2, e2, f2]: Matrix): Matrix {
  return [a * a2 + c * b2, b * a2 + d * b2, a * c2 + c * d2, b * c2 + d * d2, a * e2 + c * f2 + e, b * e2 + d * f2 + f];
}
