/** Rewords a part of a paragraph that has several formats. The words that stay keep theirs. */
import type { EditRun } from "../../ops/index.ts";
import { paragraphText, type SourceParagraph, sliceRuns } from "./source-runs.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

interface Word {
  readonly text: string;
  readonly from: number;
  readonly to: number;
}

/**
 * The runs of a text that replaces a part of a paragraph. New words look like those in whose place they are, and added
 * ones like the word before them.
 */
export function rewordedPart(paragraph: SourceParagraph, from: number, to: number, text: string): EditRun[] {
  const old = paragraphText(paragraph).slice(from, to);
  const runs: EditRun[] = [];
  const add = (words: string, at: number) => {
    const srcRun = sliceRuns(paragraph, from + at, from + at + 1)[0]?.srcRun ?? 0;
    const last = runs.at(-1);
    if (last?.srcRun === srcRun) runs[runs.length - 1] = { ...last, text: last.text + words };
    else if (words) runs.push({ text: words, srcRun });
  };
  const keep = (start: number, end: number) => {
    for (let at = start; at < end; at++) add(old.charAt(at), at);
  };
  let [oldEnd, newEnd] = [0, 0];
  const ends: Pair = [
    { text: "", from: old.length, to: old.length },
    { text: "", from: text.length, to: text.length },
  ];
  for (const [was, is] of [...keptWords(wordsOf(old), wordsOf(text)), ends]) {
    const [before, between] = [old.slice(oldEnd, was.from), text.slice(newEnd, is.from)];
    // The blanks and punctuation marks beside a word that stays belong to it.
    const start = commonMarks(before, between);
    const end = commonMarks(reversed(before.slice(start)), reversed(between.slice(start)));
    keep(oldEnd, oldEnd + start);
    const isAdded = start + end === before.length;
    add(between.slice(start, between.length - end), Math.max(0, oldEnd + start - (isAdded ? 1 : 0)));
    keep(was.from - end, was.to);
    [oldEnd, newEnd] = [was.to, is.to];
  }
  return runs;
}

function reversed(text: string): string {
  return [...text].reverse().join("");
}

/** The length of the blanks and punctuation marks with which both texts begin. */
function commonMarks(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one[length] === other[length] && /[\s\p{P}]/u.test(one.charAt(length))) length++;
  return length;
}

function wordsOf(text: string): Word[] {
  return [...segmenter.segment(text)].flatMap(({ segment, index, isWordLike }) =>
    isWordLike ? { text: segment, from: index, to: index + segment.length } : [],
  );
}

type Pair = readonly [was: Word, is: Word];

/** The longest series of words that both texts have in the same order. */
function keptWords(old: readonly Word[], words: readonly Word[]): Pair[] {
  // The length of the longest series from each pair of words on.
  const lengths = old.map(() => new Uint32Array(words.length + 1));
  const lengthAt = (at: number, place: number) => lengths[at]?.[place] ?? 0;
  for (const [at, row] of [...lengths.entries()].reverse()) {
    for (let place = words.length - 1; place >= 0; place--) {
      row[place] =
        old[at]?.text === words[place]?.text
          ? lengthAt(at + 1, place + 1) + 1
          : Math.max(lengthAt(at + 1, place), lengthAt(at, place + 1));
    }
  }
  const kept: Pair[] = [];
  let [at, place] = [0, 0];
  while (lengthAt(at, place) > 0) {
    const [was, is] = [old[at], words[place]];
    if (was && is && was.text === is.text) {
      kept.push([was, is]);
      at++;
      place++;
    } else if (lengthAt(at + 1, place) >= lengthAt(at, place + 1)) at++;
    else place++;
  }
  return kept;
}
