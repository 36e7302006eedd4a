/** The bullets and numbers in front of a frame's paragraphs. */
import {
  DINGBAT_FONT_RE,
  dingbatLikeness,
  SYMBOL_AREA_START,
  SYMBOL_FONT_RE,
  symbolRunText,
} from "../../../../ooxml/symbols/portable.ts";
import { compact } from "../../../../shared/index.ts";
import type { BulletModel, ParagraphModel, RunModel } from "../../../file/index.ts";
import { isBlank } from "../characters.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";
import { DEFAULT_FONT, latinStyle, runStyle } from "../run-style.ts";
import { formatAutoNum } from "./auto-number.ts";
import { DEFAULT_TEXT_COLOR, type RunLook } from "./run-look.ts";
import type { Typesetting } from "./tokens.ts";

export interface Bullet {
  text: string;
  style: TextRunStyle;
  look: RunLook;
}

const DEFAULT_BULLET = "•";
/** The maximum start number of the format. A damaged file could request a Roman numeral of any length. */
const MAX_START_AT = 32767;

/** A bullet with all inherited values, and without those that equal the text's. */
export function drawnBullet({ inherited, ...bullet }: BulletModel): BulletModel {
  const { color, font, ...drawn } = { ...inherited, ...bullet };
  return compact({ ...drawn, color: color || undefined, font: font || undefined });
}

/** The bullets by paragraph. One without text shows none. */
export function paragraphBullets(paragraphs: readonly ParagraphModel[], setting: Typesetting): (Bullet | undefined)[] {
  const numbers = paragraphNumbers(paragraphs);
  return paragraphs.map((paragraph, index) => {
    const [first] = paragraph.runs;
    if (!paragraph.bullet || paragraph.bullet.type === "none" || !first || !showsText(paragraph)) return undefined;
    const bullet = drawnBullet(paragraph.bullet);
    const number = numbers[index];
    const mark =
      number === undefined ? characterMark(bullet, setting.metrics) : { text: formatAutoNum(number, bullet.numType) };
    return styledBullet(mark, bullet, first, setting);
  });
}

function showsText({ runs }: ParagraphModel): boolean {
  return runs.some(({ text }) => !isBlank(text));
}

interface Counter {
  readonly number: number;
  readonly list: BulletModel;
}

/**
 * The numbers by paragraph. Each list level is counted separately. A paragraph ends the deeper lists, and also the list
 * of its own level if it has no number, or one of another scheme or start.
 */
export function paragraphNumbers(paragraphs: readonly ParagraphModel[]): (number | undefined)[] {
  const counters = new Map<number, Counter>();
  return paragraphs.map((paragraph) => {
    const { bullet, level = 0 } = paragraph;
    if (bullet?.type === "number" && !showsText(paragraph)) return undefined;
    const previous = counters.get(level);
    for (const open of counters.keys()) {
      if (open >= level) counters.delete(open);
    }
    if (bullet?.type !== "number") return undefined;
    const continues = previous?.list.numType === bullet.numType && previous?.list.startAt === bullet.startAt;
    const number = previous && continues ? previous.number + 1 : Math.min(bullet.startAt ?? 1, MAX_START_AT);
    counters.set(level, { number, list: bullet });
    return number;
  });
}

/** The labels of the numbered paragraphs. */
export function paragraphLabels(paragraphs: readonly ParagraphModel[]): (string | undefined)[] {
  return paragraphNumbers(paragraphs).map((number, at) =>
    number === undefined ? undefined : formatAutoNum(number, paragraphs[at]?.bullet?.numType),
  );
}

interface Mark {
  text: string;
  /** A font family that replaces that of the paragraph's first run. */
  fontFamily?: string;
}

/**
 * The text of a character bullet. The symbols of a dingbat font have private code points, which other fonts don't have.
 * If the font is missing, similar characters are used.
 */
export function characterMark({ char, font = "" }: BulletModel, metrics: TextMetrics): Mark {
  const text = char || DEFAULT_BULLET;
  // In Chinese fonts, this dot is smaller.
  if (SYMBOL_FONT_RE.test(font)) return { text: symbolRunText(text), fontFamily: DEFAULT_FONT };
  // A font of the theme is the same as that of the text.
  if (!DINGBAT_FONT_RE.test(font)) return font && !font.startsWith("+") ? { text, fontFamily: font } : { text };
  const code = text.charCodeAt(0);
  const address = code >= 0x20 && code <= 0xff ? SYMBOL_AREA_START + code : code;
  if (address >= SYMBOL_AREA_START && metrics.substituted?.(runStyle({ fontFamily: font }, 1, 1))) {
    return { text: dingbatLikeness(font, text) ?? DEFAULT_BULLET, fontFamily: DEFAULT_FONT };
  }
  return { text: address === code ? text : String.fromCharCode(address), fontFamily: font };
}

function styledBullet(mark: Mark, bullet: BulletModel, first: RunModel, setting: Typesetting): Bullet {
  const { scale, fontScale, media } = setting;
  const style = runStyle(first, scale, fontScale);
  return {
    text: mark.text,
    style: {
      ...(mark.fontFamily ? latinStyle(style, mark.fontFamily) : style),
      fontSizePx: style.fontSizePx * ((bullet.sizePct ?? 100) / 100),
    },
    look: compact<RunLook>({
      color: bullet.color ?? first.color ?? DEFAULT_TEXT_COLOR,
      srcFontFamily: mark.fontFamily,
      underline: false,
      dataUrl: bullet.mediaRef && media?.(bullet.mediaRef),
    }),
  };
}
