/** Tells why the text of a page may differ from what a person sees there. Models are then told to look at the page. */

import { type Letter, widthOf } from "./letters.ts";

/** What a page shows besides its text. */
export interface Drawn {
  readonly letters: readonly Letter[];
  readonly hasLargePicture: boolean;
  readonly hasChart: boolean;
  readonly hasManyPictures: boolean;
  readonly isTextHidden: boolean;
}

/** Matches characters that Chinese texts only contain if the PDF assigns wrong codes to its letters. */
const STRANGE =
  /[\u3400-\u4dbf\ue000-\uf8ff\ufffd]|(?<=[\u4e00-\u9fff])[\u00c0-\u024f]|[\u00c0-\u024f](?=[\u4e00-\u9fff])/g;
/**
 * The limits for such characters, both of which have to be exceeded: their share relative to the Chinese characters,
 * and their number. Rare names contain a few as well.
 */
const MAX_STRANGE_SHARE = 0.03;
const MAX_STRANGE = 3;
/**
 * Matches two different control characters side by side. They are the numbers of letters in a font, which remain if the
 * PDF has no codes for these. A single one may be a hyphen.
 */
const UNCODED = /((?!\s)\p{Cc})(?!\1|\s)\p{Cc}/u;
/** In em: the minimum width of a Chinese character. In some fonts, it is less than the font size. */
const MIN_WIDE = 0.85;

export function doubtOf(words: string, drawn: Drawn): string | undefined {
  if (drawn.hasLargePicture && drawn.isTextHidden) return "a scan; a program has recognised its text, perhaps wrongly";
  if (UNCODED.test(words) || isGarbled(words) || drawn.letters.some(isMistaken))
    return "letters and figures below are wrong, since this PDF doesn't say which it shows";
  if (drawn.hasLargePicture) return "has a large picture";
  if (drawn.hasChart) return "has a chart, and only the drawing says what its labels belong to";
  return drawn.hasManyPictures ? "has many pictures" : undefined;
}

/**
 * Whether a letter has a wrong code. A common program for compressing PDFs assigns the codes of ÿ and Ā to Chinese
 * brackets and colons, and the codes of digits to other characters. The real letters ÿ and Ā are narrower than a
 * Chinese character.
 */
function isMistaken(letter: Letter): boolean {
  return /[ÿĀ]/.test(letter.text) && widthOf(letter) > MIN_WIDE;
}

function isGarbled(words: string): boolean {
  const strange = words.match(STRANGE)?.length ?? 0;
  return strange > MAX_STRANGE && strange > MAX_STRANGE_SHARE * (words.match(/\p{Script=Han}/gu)?.length ?? 0);
}
