/** Finds the pictures of a page, and adds the names of small ones, such as seals and signatures, to its text. */
import { type Box, boxOf, type Matrix, within } from "./geometry.ts";
import { cellsOf, type Line, linesOf } from "./lines.ts";
import type { Run } from "./runs.ts";

export interface Picture extends Box {
  readonly name: string;
}

/** The height of the areas at the top and bottom of a page that may contain a letterhead, relative to the page. */
export const MARGIN_SHARE = 0.15;
/** In points: the minimum size of a picture. Smaller ones are bullets and icons. */
const MIN_PICTURE = { height: 12, width: 24 };
/** In points: the maximum gap between the strips into which some programs cut a picture. */
const MAX_SEAM = 1;
/** The minimum size of a large picture, relative to the page. Models are told to look at pages with such pictures. */
const LARGE_SHARE = 0.1;
/**
 * The maximum number of small pictures that are named. A page with more is illustrated, and the names would only be
 * distracting.
 */
const MAX_NAMED = 6;
const USUAL_SIZE = 10;
/** The height of a letter's middle above its baseline, relative to its size. */
const MIDDLE = 0.35;

/**
 * Remembers the pictures in the headers and footers, which are the same on all pages, so that they are only named once.
 */
export class Letterhead {
  readonly #places = new Set<string>();

  newOf(pictures: readonly Box[], pageHeight: number): Box[] {
    return pictures.filter(({ left, top, right, bottom }) => {
      if (bottom > MARGIN_SHARE * pageHeight && top < (1 - MARGIN_SHARE) * pageHeight) return true;
      const place = [left, top, right].map(Math.round).join(" ");
      const isNew = !this.#places.has(place);
      this.#places.add(place);
      return isNew;
    });
  }
}

interface Pictures {
  readonly hasLarge: boolean;
  /** Whether there are too many small pictures to name them. */
  readonly hasMany: boolean;
  readonly named: readonly Picture[];
}

/** Each matrix maps the unit square to a picture, or to a strip of one. */
export function picturesOf(
  places: readonly Matrix[],
  view: Matrix,
  page: { readonly width: number; readonly height: number },
  letterhead: Letterhead,
): Pictures {
  const isLarge = ({ left, top, right, bottom }: Box) =>
    (right - left) * (bottom - top) > LARGE_SHARE * page.width * page.height;
  const pictures = wholePictures(places, view);
  const small = letterhead.newOf(
    pictures.filter((picture) => !isLarge(picture)),
    page.height,
  );
  const hasMany = small.length > MAX_NAMED;
  const named = hasMany ? [] : small.map((box) => ({ ...box, name: "[picture]" }));
  return { hasLarge: pictures.some(isLarge), hasMany, named };
}

/** The areas of the pictures, whose strips are joined. */
function wholePictures(pictures: readonly Matrix[], view: Matrix): Box[] {
  const whole: Box[] = [];
  for (const picture of pictures) {
    const part = boxOf(within(view, picture), 0, 0, 1, 1);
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

export function withPictures(runs: readonly Run[], pictures: readonly Picture[]): readonly Run[] {
  if (pictures.length === 0) return runs;
  const lines = linesOf(runs);
  const names = new Map<Run, string>();
  const apart: Run[] = [];
  for (const picture of pictures) {
    const covered = coveredText(lines, picture);
    if (covered) names.set(covered, picture.name);
    else apart.push(nameBeside(lines, picture));
  }
  return [
    ...runs.map((run) => (names.has(run) ? { ...run, text: run.text.trimEnd() + names.get(run) } : run)),
    ...apart,
  ];
}

/**
 * The text that a picture covers. A seal is often put on a date or a name. The name of the picture then follows these
 * words, so that it doesn't separate them.
 */
function coveredText(lines: readonly Line[], picture: Box): Run | undefined {
  const piece = linesAt(lines, picture)
    .flatMap((line) => cellsOf(line.runs))
    .find((runs) => runs.some(({ left, right }) => Math.min(right, picture.right) - Math.max(left, picture.left) > 1));
  return piece?.at(piece[0]?.isRightToLeft ? 0 : -1);
}

function nameBeside(lines: readonly Line[], picture: Picture): Run {
  const { name, left, top, right, bottom } = picture;
  const [line] = linesAt(lines, picture);
  const size = line?.size ?? USUAL_SIZE;
  const baseline = line?.baseline ?? (top + bottom) / 2 + MIDDLE * size;
  return { text: name, left, right, size, baseline, ...(line?.runs[0]?.isRightToLeft && { isRightToLeft: true }) };
}

/** The lines at the height of a picture, beginning with the one nearest to its middle. */
function linesAt(lines: readonly Line[], { top, bottom }: Box): Line[] {
  const middleOf = ({ baseline, size }: Line) => baseline - MIDDLE * size;
  const distance = (line: Line) => Math.abs(middleOf(line) - (top + bottom) / 2);
  return lines
    .filter((line) => top < middleOf(line) && middleOf(line) < bottom)
    .sort((one, other) => distance(one) - distance(other));
}
