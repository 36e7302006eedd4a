/**
 * Determines the position of each character in a run. The PDF reader only gives that of the whole run, but the drawing
 * of the page has the exact positions.
 */
import { getOrCreate, sumOf } from "../../../shared/index.ts";
import { type Matrix, placed } from "./geometry.ts";
import { letterWidth, type Widths } from "./letter-widths.ts";
import { type Letter, originAt } from "./letters.ts";
import type { Run } from "./runs.ts";

export interface Place {
  readonly left: number;
  readonly right: number;
  /** The end of the spaces after a letter. Undefined if there is only a gap, and no space in the file. */
  readonly spaceEnd?: number;
  /** The colour as #rrggbb, if it is known. */
  readonly ink?: string;
}

/** Returns the position of each character in a run, including spaces. */
export type PlacesIn = (run: Run) => readonly Place[];

/** In em: the maximum distance between the beginning of a run and its first letter. */
const NEAR = 0.2;

export function placesOn(letters: readonly Letter[], view: Matrix, widths: Widths): PlacesIn {
  const levels = new Map<number, { readonly at: number; readonly left: number }[]>();
  for (const [at, { start }] of letters.entries()) {
    const [left, baseline] = placed(view, ...start);
    getOrCreate(levels, Math.round(baseline), () => []).push({ at, left });
  }
  return (run) => {
    const start = run.left + (/^\s*/.exec(run.text)?.[0].length ?? 0) * run.size;
    for (const off of [0, -1, 1])
      for (const { at, left } of levels.get(Math.round(run.baseline) + off) ?? []) {
        if (left < run.left - NEAR * run.size || left > start + NEAR * run.size) continue;
        const found = originAt(letters, at, run.text);
        if (found)
          return withSpaces(
            run,
            found.letters.map((letter) => letter && placeOf(letter, view)),
          );
      }
    return guessed(run, widths);
  };
}

function placeOf({ start, end, spaceEnd, ink }: Letter, view: Matrix): Place {
  return {
    ink,
    left: placed(view, ...start)[0],
    right: placed(view, ...end)[0],
    ...(spaceEnd && { spaceEnd: placed(view, ...spaceEnd)[0] }),
  };
}

/** Adds the positions of spaces, which fill the gaps between the letters beside them. */
function withSpaces(run: Run, places: readonly (Place | undefined)[]): Place[] {
  let left = run.left;
  return places.map((place, at) => {
    const found = place ?? { left, right: places.slice(at).find((next) => next)?.left ?? run.right };
    left = found.right;
    return found;
  });
}

/** Estimates the positions for a text that isn't drawn as it is written, such as digits that were joined. */
function guessed(run: Run, widths: Widths): Place[] {
  const letters = [...run.text];
  const lengths = letters.map((letter) => letterWidth(letter, widths) * run.size);
  const scale = (run.right - run.left) / sumOf(lengths);
  let right = run.left;
  return lengths.map((length) => {
    const left = right;
    right += length * scale;
    return { left, right };
  });
}

/** Splits a run into its words. */
export function wordsOf(run: Run, placesIn: PlacesIn): Run[] {
  const places = placesIn(run);
  const letters = [...run.text];
  const starts = letters.flatMap((letter, at) => (letter !== " " && (letters[at - 1] ?? " ") === " " ? [at] : []));
  return starts.map((start) => {
    const space = letters.indexOf(" ", start);
    const end = space < 0 ? letters.length : space;
    const [{ left }, { right }] = [places[start] ?? run, places[end - 1] ?? run];
    return { ...run, text: letters.slice(start, end).join(""), left, right };
  });
}

/** Splits a run at the gaps that the PDF reader took for spaces, although the file has no space there. */
export function piecesOf(run: Run, placesIn: PlacesIn): Run[] {
  const places = placesIn(run);
  const written = new Set(places.flatMap(({ right, spaceEnd }) => (spaceEnd === undefined ? [] : [right])));
  const words = wordsOf(run, placesIn);
  const starts = words.flatMap((_, at) => (at === 0 || !written.has(words[at - 1]?.right ?? 0) ? [at] : []));
  return starts.flatMap((start, at) => joinedWords(words.slice(start, starts[at + 1])));
}

/** Joins words of a run again. */
export function joinedWords(words: readonly Run[]): Run[] {
  const [first, last] = [words[0], words.at(-1)];
  return first && last ? [{ ...first, text: words.map(({ text }) => text).join(" "), right: last.right }] : [];
}
