/** Computes the labels of clauses and list items, such as 第三条, 4.2 and (a). Files don't store them. */
import { clamp, getOrCreate } from "../../shared/index.ts";
import { asShown } from "../symbols/portable.ts";
import type { XmlElement } from "../xml/index.ts";
import { combinedLook, isOn, statedLook } from "./look.ts";
import { formatNumber } from "./number-formats.ts";
import type { Styles } from "./styles.ts";

interface Level {
  readonly element: XmlElement;
  readonly start: number;
  readonly format: string | undefined;
  /** The first numbers of a custom format. */
  readonly sample: string | undefined;
  /** The text of the label, in which %1 stands for the number of the first level. */
  readonly text: string;
  readonly isBullet: boolean;
  readonly isHidden: boolean;
  /**
   * Whether the numbers of all levels are written with digits, even if their own format has letters, Roman numerals or
   * words.
   */
  readonly isLegal: boolean;
  /** The numbering restarts after a paragraph of this level (from 1) or a higher one. 0 means never. */
  readonly restartsAfter: number;
  readonly gap: Label["gap"];
  readonly style: string | undefined;
}

interface List {
  /** The id of the definition. Lists with the same definition continue each other's numbers. */
  readonly definition: string;
  readonly levels: readonly Level[];
  /** The numbers with which this list restarts, by level. */
  readonly starts: ReadonlyMap<number, number>;
}

/** The label of a paragraph in a list. */
export interface Label {
  readonly text: string;
  /** The separator between the label and the text. */
  readonly gap: "tab" | "space" | "nothing";
  /** The `w:lvl` element with the label's format. */
  readonly level: XmlElement;
}

/** The maximum number, since a damaged file could require an endless Roman numeral. */
const MAX_NUMBER = 32_767;
const LEVELS = 9;
const BULLET = "•";
/** Matches numbers such as 7, 07 and ７, and the empty text of a level without a number. */
const FIGURES = /^\p{Nd}*$/u;

/** The definitions of a document's lists. */
export class Numbering {
  readonly #root: XmlElement | undefined;
  readonly #styles: Styles;
  readonly #lists = new Map<string, List | null>();

  /** `root` is the `w:numbering` element, if the document has lists. */
  constructor(root: XmlElement | undefined, styles: Styles) {
    this.#root = root;
    this.#styles = styles;
  }

  list(id: string): List | undefined {
    return getOrCreate(this.#lists, id, () => this.#read(id) ?? null) ?? undefined;
  }

  #read(id: string): List | undefined {
    const list = this.#root?.all("w:num").find((one) => one.attr("w:numId") === id);
    const definition = list?.child("w:abstractNumId")?.attr("w:val");
    if (!list || definition === undefined) return undefined;
    const levels = this.#levelsOf(definition, new Set());
    const starts = new Map<number, number>();
    for (const change of list.all("w:lvlOverride")) {
      const at = change.int("w:ilvl") ?? 0;
      const level = change.child("w:lvl");
      if (level) levels[at] = readLevel(level);
      const start = change.child("w:startOverride")?.int("w:val");
      if (start !== undefined) starts.set(at, clamp(start, 0, MAX_NUMBER));
    }
    return { definition, levels, starts };
  }

  /** The levels of a definition. It may refer to a list style, which has another definition. */
  #levelsOf(definition: string, passed: Set<string>): Level[] {
    const element = this.#root?.all("w:abstractNum").find((one) => one.attr("w:abstractNumId") === definition);
    const linked = element?.child("w:numStyleLink")?.attr("w:val");
    if (linked === undefined || passed.has(definition)) {
      const levels: Level[] = [];
      for (const level of element?.all("w:lvl") ?? []) levels[level.int("w:ilvl") ?? 0] = readLevel(level);
      return levels;
    }
    const { list } = this.#styles.styledListPlace(linked);
    const source = this.#root?.all("w:num").find((one) => one.attr("w:numId") === list);
    return this.#levelsOf(source?.child("w:abstractNumId")?.attr("w:val") ?? "", passed.add(definition));
  }
}

function readLevel(level: XmlElement): Level {
  const value = (name: string) => level.child(name)?.attr("w:val");
  // A custom format is stored in two alternatives. The second one is for programs that don't support it.
  const format = level.child("w:numFmt") ?? level.at("mc:AlternateContent", "mc:Choice", "w:numFmt");
  const isBullet = format?.attr("w:val") === "bullet";
  const { font = "", isHidden = false } = statedLook(level.child("w:rPr"));
  const text = level.child("w:lvlPicBulletId") ? BULLET : (value("w:lvlText") ?? "");
  const gap = value("w:suff");
  return {
    element: level,
    start: clamp(level.child("w:start")?.int("w:val") ?? 0, 0, MAX_NUMBER),
    format: format?.attr("w:val"),
    sample: format?.attr("w:format"),
    text: isBullet ? bulletOf(text, font) : asShown(text, font),
    isBullet,
    isHidden,
    isLegal: isOn(level.child("w:isLgl")),
    restartsAfter: level.child("w:lvlRestart")?.int("w:val") ?? LEVELS,
    gap: gap === "nothing" || gap === "space" ? gap : "tab",
    style: value("w:pStyle"),
  };
}

function bulletOf(text: string, font: string): string {
  // Word's second bullet is the letter "o", which looks like a circle.
  if (text === "o" && /^courier/i.test(font)) return "◦";
  return asShown(text, font).replace(/[\ue000-\uf8ff]/g, BULLET);
}

/** Counts the lists within one text of a document. */
export class ListCounter {
  readonly #reached = new Map<string, (number | undefined)[]>();
  readonly #begun = new Set<string>();

  constructor(
    private readonly numbering: Numbering,
    private readonly styles: Styles,
  ) {}

  /** The label of the next paragraph with these properties. Undefined if it has none. */
  next(properties: XmlElement | undefined): Label | undefined {
    const place = this.styles.listPlace(properties);
    const list = place.list === undefined ? undefined : this.numbering.list(place.list);
    if (place.list === undefined || !list) return undefined;
    const linked = place.style === undefined ? -1 : list.levels.findIndex((level) => level?.style === place.style);
    const at = place.level ?? Math.max(0, linked);
    const level = list.levels[at];
    if (!level) return undefined;
    const counted = getOrCreate(this.#reached, list.definition, () => []);
    // A paragraph that is suggested for deletion keeps its number, and the next one has the same.
    const isLeaving = Boolean(properties?.at("w:rPr", "w:del") ?? properties?.at("w:rPr", "w:moveFrom"));
    const reached = isLeaving ? [...counted] : counted;
    const startOf = (depth: number) => list.starts.get(depth) ?? list.levels[depth]?.start ?? 1;
    const beginsAnew = list.starts.has(at) && !this.#begun.has(`${place.list} ${at}`);
    if (!isLeaving) this.#begun.add(`${place.list} ${at}`);
    // Levels that were skipped count as begun.
    for (let higher = 0; higher < at; higher++) reached[higher] ??= startOf(higher);
    const before = reached[at];
    reached[at] = before === undefined || beginsAnew ? startOf(at) : before + 1;
    for (let deeper = at + 1; deeper < LEVELS; deeper++) {
      if (at < (list.levels[deeper]?.restartsAfter ?? LEVELS)) reached[deeper] = undefined;
    }
    if (level.isHidden) return undefined;
    const text = level.isBullet
      ? level.text
      : level.text.replace(/%([1-9])/g, (_, digit: string) => {
          const depth = Number(digit) - 1;
          const { format, sample, isBullet } = list.levels[depth] ?? level;
          if (isBullet) return "";
          const number = reached[depth] ?? startOf(depth);
          const written = formatNumber(number, format, sample);
          return level.isLegal && !FIGURES.test(written) ? String(number) : written;
        });
    if (!text.trim()) return undefined;
    const shown = this.#isCapital(properties, level) ? text.toUpperCase() : text;
    return { text: shown.trimEnd(), gap: level.gap, level: level.element };
  }

  /** A label has the format of the paragraph mark, except for the properties of its level. */
  #isCapital(properties: XmlElement | undefined, level: Level): boolean {
    const mark = properties?.child("w:rPr");
    const style = this.styles.characterLook(mark?.child("w:rStyle")?.attr("w:val"));
    const own = { ...statedLook(mark), ...statedLook(level.element.child("w:rPr")) };
    return combinedLook(this.styles.paragraphLook(properties), style, own).isCapital ?? false;
  }
}
