/** Applies a new text to formatted paragraphs. Unchanged parts keep their formats. */
import { commonTexts } from "../index.ts";

interface Run {
  readonly text: string;
}

interface Paragraph {
  readonly runs: readonly Run[];
}

/** The origin of a character in the earlier text. */
interface Place {
  readonly paragraph: number;
  readonly run: number;
  readonly line: number;
}

interface Line {
  readonly text: string;
  /** The origin of each character. An empty line has one entry as well. */
  readonly places: readonly Place[];
  /** The line break before the next line of the same paragraph. */
  readonly lineBreak?: Place;
}

interface Piece extends Run {
  readonly place: Place;
}

/** Matches words, numbers, and any other single character. */
const TOKEN = /[\p{Script=Latin}\p{M}]+|\p{N}+|./gsu;
const START: Place = { paragraph: 0, run: 0, line: 0 };

/**
 * Returns the paragraphs of the new text. Changed words take the formats of those that they replace. A new line takes
 * the formats of the line above. Below the first line, which is often a heading, it takes those of the next one.
 * Unchanged paragraphs are returned as they are.
 */
export function retypedText<Text extends Paragraph>(earlier: readonly Text[], text: string): Text[] {
  const before = linesOf(earlier);
  const lines = text.split(/\r?\n/);
  const places = placesOfNewLines(placesOfLines(before, lines), lines);
  const paragraphs: Piece[][] = [];
  for (const [at, line] of lines.entries()) {
    const own = places[at] ?? [START];
    const above = places[at - 1]?.at(-1);
    const lineBreak = above && own[0]?.line === above.line + 1 ? before[above.line]?.lineBreak : undefined;
    if (lineBreak) paragraphs.at(-1)?.push({ text: "\n", place: lineBreak }, ...piecesOf(line, own));
    else paragraphs.push(piecesOf(line, own));
  }
  return paragraphs.map((pieces) => {
    const paragraph = pieces[0]?.place.paragraph ?? 0;
    const source = earlier[paragraph];
    const isSame =
      pieces.every(({ place }) => place.paragraph === paragraph) &&
      source &&
      wordsOf(source) === wordsOf({ runs: pieces });
    if (isSame) return source;
    const runs = pieces.map(({ text, place }) => ({ ...earlier[place.paragraph]?.runs[place.run], text }));
    return { ...source, runs } as unknown as Text;
  });
}

const wordsOf = ({ runs }: Paragraph) => runs.map(({ text }) => text).join("");

function linesOf(paragraphs: readonly Paragraph[]): Line[] {
  const lines: Line[] = [];
  for (const [paragraph, { runs }] of paragraphs.entries()) {
    let [text, places]: [string, Place[]] = ["", []];
    const end = (lineBreak?: Place) => {
      if (places.length === 0) places.push({ paragraph, run: 0, line: lines.length });
      lines.push({ text, places, ...(lineBreak && { lineBreak }) });
      [text, places] = ["", []];
    };
    for (const [run, { text: words }] of runs.entries()) {
      for (const [at, part] of words.split("\n").entries()) {
        if (at > 0) end({ paragraph, run, line: lines.length });
        const place = { paragraph, run, line: lines.length };
        text += part;
        for (let count = part.length; count > 0; count--) places.push(place);
      }
    }
    end();
  }
  return lines;
}

function piecesOf(line: string, places: readonly Place[]): Piece[] {
  const starts = [...places.keys()].filter((at) => {
    const [place, previous] = [places[at], places[at - 1]];
    return place?.run !== previous?.run || place?.paragraph !== previous?.paragraph;
  });
  return starts.map((start, index) => ({ text: line.slice(start, starts[index + 1]), place: places[start] ?? START }));
}

type KnownPlaces = readonly (Place | undefined)[];

/** Matches unchanged lines first, so that their formats aren't used for lines elsewhere. */
function placesOfLines(before: readonly Line[], lines: readonly string[]): KnownPlaces[] {
  const texts = before.map(({ text }) => text);
  const kept = commonTexts(texts, lines);
  const places: KnownPlaces[] = [];
  let next = 0;
  while (places.length < lines.length) {
    const at = places.length;
    const same = kept[at];
    if (same === undefined) {
      const found = kept.findIndex((one, index) => index > at && one !== undefined);
      const end = found < 0 ? lines.length : found;
      places.push(...placesOfWords(before.slice(next, kept[end]), lines.slice(at, end)));
    } else {
      places.push(before[same]?.places ?? []);
      next = same + 1;
    }
  }
  return places;
}

/** Matches the words of changed lines with those of the lines that they replace. */
function placesOfWords(before: readonly Line[], lines: readonly string[]): KnownPlaces[] {
  const earlier = before.flatMap(({ text, places }, line) => [
    ...(line > 0 ? [{ text: "\n", places: [] }] : []),
    ...Array.from(text.matchAll(TOKEN), ({ 0: word, index }) => ({
      text: word,
      places: places.slice(index, index + word.length),
    })),
  ]);
  const tokens = lines.join("\n").match(TOKEN) ?? [];
  const texts = earlier.map(({ text }) => text);
  const kept = commonTexts(texts, tokens);
  /** For each token, the end of the earlier tokens that it can replace. */
  const ends: number[] = [];
  for (let at = tokens.length - 1; at >= 0; at--) ends[at] = kept[at] ?? ends[at + 1] ?? earlier.length;
  let next = 0;
  const places: (Place | undefined)[][] = [[]];
  for (const [at, token] of tokens.entries()) {
    const [same, end = 0] = [kept[at], ends[at]];
    if (token === "\n") {
      places.push([]);
      const lineEnd = same ?? texts.indexOf("\n", next);
      next = lineEnd < 0 || lineEnd > end ? end : lineEnd + 1;
    } else if (same === undefined) {
      const replaced = next < end ? earlier[next]?.places[0] : undefined;
      places.at(-1)?.push(...Array.from({ length: token.length }, () => replaced));
    } else {
      places.at(-1)?.push(...(earlier[same]?.places ?? []));
      next = same + 1;
    }
  }
  return places;
}

function placesOfNewLines(places: readonly KnownPlaces[], lines: readonly string[]): Place[][] {
  const firsts = places.map((line) => line.find((place) => place !== undefined));
  let above: Place | undefined;
  return lines.map((line, at) => {
    const below = firsts.find((place, index) => index > at && place !== undefined);
    let latest = firsts[at] ?? (at === 1 ? below : undefined) ?? above ?? below ?? START;
    const own = Array.from({ length: Math.max(1, line.length) }, (_, index) => {
      latest = places[at]?.[index] ?? latest;
      return latest;
    });
    above = latest;
    return own;
  });
}
