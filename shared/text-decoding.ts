/** Decodes text files in any common encoding. */
import { KOREAN, SIMPLIFIED, TRADITIONAL } from "./frequent-characters.ts";
import { withHongKongCharacters } from "./hong-kong-characters.ts";
import { wholeNumbers } from "./numbers.ts";

interface DecodedText {
  readonly text: string;
  /** The name of the encoding for `TextDecoder`. */
  readonly encoding: string;
  /** Another encoding is almost as probable. */
  readonly isGuess: boolean;
}

/** The text of a file, or undefined if it isn't a text file. A few invalid bytes are accepted. */
export function decodeText(bytes: Uint8Array): DecodedText | undefined {
  const utf8 = asUtf8(bytes);
  // Only UTF-16 has zeros. Without them, what reads as UTF-8 from end to end is hardly ever anything else.
  const known = markedEncoding(bytes) ?? (utf8 && !bytes.includes(0) ? undefined : unmarkedUtf16(bytes));
  if (known) return { text: new TextDecoder(known).decode(bytes), encoding: known, isGuess: false };
  if (isBinary(bytes)) return undefined;
  return utf8 ?? guessed(bytes);
}

function asUtf8(bytes: Uint8Array): DecodedText | undefined {
  try {
    const text = new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    return isDoubtful(text) ? undefined : { text, encoding: "utf-8", isGuess: false };
  } catch {
    // The text has another encoding, or is partly damaged.
    return undefined;
  }
}

/** Two Chinese characters in GB 18030 can also be valid UTF-8, for example for a Greek letter and a Hebrew accent. */
function isDoubtful(text: string): boolean {
  const foreign = text.match(/\P{ASCII}/gu) ?? [];
  return foreign.length > 0 && foreign.length < 12 && foreign.every((character) => character < "\u0800");
}

function markedEncoding(bytes: Uint8Array): string | undefined {
  const [first, second, third] = bytes;
  if (first === 0xef && second === 0xbb && third === 0xbf) return "utf-8";
  if (first === 0xff && second === 0xfe) return "utf-16le";
  if (first === 0xfe && second === 0xff) return "utf-16be";
  return isSwitched(bytes) ? "iso-2022-jp" : undefined;
}

/** Japanese mail switches between its characters and Latin letters with sequences that no other text has. */
function isSwitched(bytes: Uint8Array): boolean {
  const text = new TextDecoder("latin1").decode(bytes.subarray(0, LOOKED_AT));
  return ["\x1b$@", "\x1b$B"].some((start) => text.includes(start));
}

const LOOKED_AT = 65_536;
/**
 * The characters that make up most office documents: ASCII, accented and Cyrillic letters, kana, Chinese punctuation
 * and frequent characters.
 */
const USUAL = new RegExp(
  `[\\t\\n\\r -~À-ÿ\\u0391-\\u045f\\u2010-\\u2026\\u3000-\\u3002\\u3008-\\u3011\\u3041-\\u30ff\\uff01-\\uff5e${SIMPLIFIED}${TRADITIONAL}${KOREAN}]`,
  "g",
);

/**
 * The minimum length for recognising UTF-16. Fewer characters may be usual ones by chance, unless some bytes are zero,
 * as with Latin letters.
 */
const MIN_UTF16 = 4;
/** The minimum share of usual characters. It is low because lists of names have many rare characters. */
const MIN_USUAL = 0.35;

/**
 * Recognises UTF-16 without a byte order mark. Read as UTF-16, other encodings result in rare characters of many
 * scripts.
 */
function unmarkedUtf16(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, LOOKED_AT);
  const isAscii = !sample.some((byte) => byte === 0 || byte > 0x7e);
  if (isAscii || bytes.length % 2 === 1 || (bytes.length < 2 * MIN_UTF16 && !bytes.includes(0))) return undefined;
  const [best] = ["utf-16le", "utf-16be"]
    .map((encoding) => ({ encoding, text: new TextDecoder(encoding).decode(sample) }))
    .map(({ encoding, text }) => ({ encoding, text, usual: text.match(USUAL)?.length ?? 0 }))
    .sort((one, other) => other.usual - one.usual);
  if (!best || best.usual < MIN_USUAL * best.text.length) return undefined;
  return countInvalid(best.text) <= best.text.length / 50 ? best.encoding : undefined;
}

/** Counts characters that don't occur in texts. */
function countInvalid(text: string): number {
  return text.match(/(?!\s)[\p{Cc}\p{Co}\ufffd]/gu)?.length ?? 0;
}

function isBinary(bytes: Uint8Array): boolean {
  const sample = bytes.subarray(0, LOOKED_AT);
  const controls = sample.reduce(
    (count, byte) => count + (byte < 9 || (byte > 13 && byte < 32 && byte !== 27) ? 1 : 0),
    0,
  );
  return controls > 1 + sample.length / 500;
}

/**
 * The logarithm of a character's probability in texts of one language, depending on the previous character. The same
 * bytes are more characters in some encodings than in others, so only the sums are comparable.
 */
type Likelihood = (character: string, before: string) => number;

const ASCII = Math.log(1 / 64);
const BROKEN = -18;
const NEVER = -16;
/** The minimum difference to the second best encoding. Below it, the result is a guess. */
const CERTAIN = 5;

interface Legacy {
  readonly encoding: string;
  readonly likelihood: Likelihood;
}

/**
 * Computes the likelihood from classes of characters, each with its share of all text. The first class with a character
 * counts.
 */
function ofClasses(...classes: readonly (readonly [characters: string, share: number])[]): Likelihood {
  const known = new Map<string, number>();
  for (const [characters, share] of classes) {
    const all = [...characters].filter((character) => !known.has(character));
    for (const character of all) known.set(character, Math.log(share / all.length));
  }
  return (character) => known.get(character) ?? NEVER;
}

/** All characters that an encoding has for these ranges of first and second bytes. */
function block(
  encoding: string,
  [from, to]: readonly [number, number],
  trails: readonly (readonly [number, number])[],
): string {
  const bytes: number[] = [];
  for (let lead = from; lead <= to; lead++)
    for (const [first, last] of trails) for (let trail = first; trail <= last; trail++) bytes.push(lead, trail);
  return new TextDecoder(encoding).decode(Uint8Array.from(bytes)).replaceAll("\ufffd", "");
}

const UPPER_HALF = [[0xa1, 0xfe]] as const;
const BIG5_TRAILS = [
  [0x40, 0x7e],
  [0xa1, 0xfe],
] as const;
const SHIFT_JIS_TRAILS = [
  [0x40, 0x7e],
  [0x80, 0xfc],
] as const;
const CHINESE_MARKS = "，。、：；（）！？《》“”「」—…·％￥";
const range = (from: number, to: number) => String.fromCharCode(...wholeNumbers(from, to));

/** German, French, Spanish, Portuguese, the Nordic languages, Italian, and Icelandic. */
const WESTERN = ["äöüßé", "éèêàçùîôâëïûœæ", "áéíóúñü", "ãõáéíóúâêôàç", "åäöæøé", "àèéìòù", "áðéíóúýþæö"];
/** The accented letters of the languages that are written in an encoding. */
const EUROPEAN: readonly (readonly [encoding: string, languages: readonly string[]])[] = [
  ["windows-1252", WESTERN],
  // Polish, Czech and Slovak, Hungarian, Romanian, and Croatian.
  ["windows-1250", ["ąćęłńóśźż", "áčďéěíňóřšťúůýžľĺŕôä", "áéíóöőúüű", "ăâîşţ", "čćđšž"]],
  ["macintosh", WESTERN],
];

const MARKS = ofClasses(["“”‘’–—…•€£§°«»·½®©™²³¿¡ªº\u00a0", 0.006], ["×÷±µ¼¾´¨¸¢¥¬¦¶ƒ†‡‰‹›„‚ˆ˜¹", 0.0005]);
/** Matches a mark that no word has inside. In m² and m³ it ends the word. */
const INNER_MARK = /[a-z][¹£¿¤¥¢¦¨¸´¯†‡‰ˆ˜¼½¾]|[a-ln-z][²³]|[¹²³¿¤¥¢¦¨¸´¯†‡‰ˆ˜¼½¾][a-z]/;

/** Letters that a language doesn't have are rare in its texts, and so are capital ones within a word. */
function europeanLikelihood(letters: string): Likelihood {
  const own = new Set(letters + letters.toUpperCase());
  const others = new Set(EUROPEAN.flatMap(([, languages]) => [...languages.join("")]));
  const capitals = new Set([...others].map((letter) => letter.toUpperCase()));
  return (character, before) => {
    const isCapital = capitals.has(character);
    const base = isCapital || others.has(character) ? (own.has(character) ? -7 : -10) : MARKS(character, before);
    const capital = isCapital ? (before >= "a" && before <= "z" ? 7 : 3) : 0;
    // Accented letters rarely follow each other.
    return base - capital - (before <= "\x7f" ? 0 : own.has(before) ? 2 : 4);
  };
}

const CYRILLIC = ofClasses(["оеаинтсрвл", 0.66], ["кмдпуязыбгчьйі", 0.28], ["хжшюцщэфъёїєґ", 0.04]);
const CYRILLIC_MARKS = ofClasses(["№«»–—“”…\u00a0", 0.01]);

const cyrillicLikelihood: Likelihood = (character, before) => {
  if (!/[\u0400-\u04ff]/.test(character)) return CYRILLIC_MARKS(character, before);
  const lower = character.toLowerCase();
  const start = /[A-Za-z]/.test(before) ? 8 : before > "\x7f" ? 0 : 5.5;
  const capital = character === lower ? 0 : /[А-ЯЁ]/.test(before) ? 0.5 : /[а-яё]/.test(before) ? 9 : 2;
  return CYRILLIC(lower, before) - start - capital;
};

/** Valid UTF-8 sequences are improbable in other encodings, so even a few of them are strong evidence. */
const UTF8_SCRIPTS: readonly (readonly [script: RegExp, likelihood: number])[] = [
  [/[\u00a0-\u017f\u0410-\u044f]/, -7],
  [/[\u0391-\u03c9\u05d0-\u05ea\u0621-\u064a]/, -8.5],
  [/[\u2010-\u2030\u3000-\u9fff\uac00-\ud7a3\uff00-\uffef]/, -8.5],
];

/** How much less common some encodings are than others that give a similar text. */
const RARITY: Readonly<Record<string, number>> = { "windows-1250": 3, macintosh: 6, "koi8-r": 4, "euc-jp": 6 };

/** The encodings that office files may still have. They are created when the first such file is read. */
let legacies: readonly Legacy[] | undefined;

function makeLegacies(): readonly Legacy[] {
  return [
    {
      encoding: "gb18030",
      likelihood: ofClasses(
        [SIMPLIFIED, 0.6],
        [CHINESE_MARKS, 0.1],
        [block("gb18030", [0xb0, 0xd7], UPPER_HALF), 0.25],
        [block("gb18030", [0xa1, 0xa9], UPPER_HALF), 0.01],
        [block("gb18030", [0xd8, 0xf7], UPPER_HALF), 0.02],
        [TRADITIONAL, 0.005],
      ),
    },
    {
      encoding: "big5",
      likelihood: ofClasses(
        [TRADITIONAL, 0.6],
        [CHINESE_MARKS, 0.1],
        [block("big5", [0xa4, 0xc6], BIG5_TRAILS), 0.25],
        [block("big5", [0xa1, 0xa3], BIG5_TRAILS), 0.01],
        [block("big5", [0xc9, 0xf9], BIG5_TRAILS), 0.01],
      ),
    },
    {
      encoding: "shift_jis",
      likelihood: ofClasses(
        [range(0x3041, 0x3093), 0.4],
        [`${range(0x30a1, 0x30f6)}ー`, 0.15],
        ["。、「」・（）：", 0.08],
        [block("shift_jis", [0x88, 0x97], SHIFT_JIS_TRAILS), 0.35],
        [block("shift_jis", [0x81, 0x87], SHIFT_JIS_TRAILS), 0.01],
        [range(0xff61, 0xff9f), 0.003],
        [block("shift_jis", [0x98, 0xea], SHIFT_JIS_TRAILS), 0.005],
      ),
    },
    {
      encoding: "euc-jp",
      likelihood: ofClasses(
        [range(0x3041, 0x3093), 0.4],
        [`${range(0x30a1, 0x30f6)}ー`, 0.15],
        ["。、「」・（）：", 0.08],
        [block("euc-jp", [0xb0, 0xcf], UPPER_HALF), 0.35],
        [block("euc-jp", [0xa1, 0xa8], UPPER_HALF), 0.01],
        [block("euc-jp", [0xd0, 0xf4], UPPER_HALF), 0.005],
      ),
    },
    {
      encoding: "euc-kr",
      likelihood: ofClasses(
        [KOREAN, 0.6],
        [block("euc-kr", [0xb0, 0xc8], UPPER_HALF), 0.35],
        [block("euc-kr", [0xa1, 0xac], UPPER_HALF), 0.01],
        [block("euc-kr", [0xca, 0xfd], UPPER_HALF), 0.01],
        [range(0xac00, 0xd7a3), 0.003],
      ),
    },
    {
      encoding: "utf-8",
      likelihood: (character) => 3 + (UTF8_SCRIPTS.find(([script]) => script.test(character))?.[1] ?? -13),
    },
    ...EUROPEAN.flatMap(([encoding, languages]) =>
      languages.map((letters) => ({ encoding, likelihood: europeanLikelihood(letters) })),
    ),
    { encoding: "windows-1251", likelihood: cyrillicLikelihood },
    { encoding: "koi8-r", likelihood: cyrillicLikelihood },
  ];
}

function guessed(bytes: Uint8Array): DecodedText | undefined {
  legacies ??= makeLegacies();
  const sample = foreignLines(bytes);
  const texts = new Map(legacies.map(({ encoding }) => [encoding, decoded(sample, encoding)]));
  const all = legacies
    .map(({ encoding, likelihood }) => ({
      encoding,
      score: scoreOf(texts.get(encoding) ?? "", likelihood) - (RARITY[encoding] ?? 0),
    }))
    .sort((one, other) => other.score - one.score);
  const [best] = all;
  if (!best) return undefined;
  const second = all.find(({ encoding }) => texts.get(encoding) !== texts.get(best.encoding));
  const text = decoded(bytes, best.encoding);
  if (countInvalid(text) > 2 + text.length / 50) return undefined;
  return {
    text,
    encoding: best.encoding,
    isGuess: best.encoding !== "utf-8" && best.score - (second?.score ?? 0) < CERTAIN,
  };
}

/** The characters from 0x80 on, which Node.js decodes as control characters. */
const WESTERN_MARKS = "€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ";

function decoded(bytes: Uint8Array, encoding: string): string {
  const text = new TextDecoder(encoding).decode(bytes);
  if (encoding === "big5") return withHongKongCharacters(text);
  if (encoding !== "windows-1252") return text;
  return text.replace(/[\x80-\x9f]/g, (control) => WESTERN_MARKS[control.charCodeAt(0) - 0x80] ?? control);
}

const SAMPLE_SIZE = 8192;

/** The lines that aren't only ASCII. The byte of a line break is never part of another character. */
function foreignLines(bytes: Uint8Array): Uint8Array {
  const sample: number[] = [];
  for (let start = 0; start < bytes.length && sample.length < SAMPLE_SIZE; ) {
    const end = bytes.indexOf(10, start) + 1 || bytes.length;
    const line = bytes.subarray(start, end);
    if (line.some((byte) => byte > 0x7f)) sample.push(...line.subarray(0, SAMPLE_SIZE));
    start = end;
  }
  return Uint8Array.from(sample);
}

function scoreOf(text: string, likelihood: Likelihood): number {
  let [score, before] = [0, " "];
  for (const character of text) {
    const isAscii = character <= "\x7f";
    score += character === "\ufffd" ? BROKEN : isAscii ? ASCII : likelihood(character, before);
    // An Asian character within a Latin word is probably an accented letter in another encoding.
    if (character >= "\u2e80" && /[!-~]/.test(before)) score -= /[a-z]/.test(before) ? 5 : 3.5;
    if (/[a-z]/.test(character) && /[\u0400-\u04ff]/.test(before)) score -= 8;
    if (INNER_MARK.test(before + character)) score -= 4;
    before = character;
  }
  return score;
}
