/** The labels of clauses and list items, such as 第三条, 4.2 or (a). No file holds them: they are counted. */
import { clamp, getOrCreate } from "../../shared/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { isOn, lookOver, statedLook } from "./look.ts";
import { formatNumber } from "./number-formats.ts";
import type { Styles } from "./styles.ts";
import { asShown } from "./symbols.ts";

interface Level {
  readonly element: XmlElement;
  readonly start: number;
  readonly format: string | undefined;
  /** The first numbers of a format that has no name. */
  readonly sample: string | undefined;
  /** With %1 for the number of the first level. */
  readonly text: string;
  readonly isBullet: boolean;
  readonly isHidden: boolean;
  /** The numbers of all levels are in figures: letters, Roman numerals and words become some. */
  readonly isLegal: boolean;
  /** It begins anew after a paragraph of this level, counted from 1, or one above it; 0 for never. */
  readonly restartsAfter: number;
  readonly gap: Label["gap"];
  readonly style: string | undefined;
}

interface List {
  /** Lists of one definition go on counting where another left off. */
  readonly definition: string;
  readonly levels: readonly Level[];
  /** Where this list begins anew, by level. */
  readonly starts: ReadonlyMap<number, number>;
}

/** What stands before a paragraph in a list. */
export interface Label {
  readonly text: string;
  /** What comes between it and the paragraph's words. */
  readonly gap: "tab" | "space" | "nothing";
  /** The `w:lvl` that says how it looks. */
  readonly level: XmlElement;
}

/** A damaged file may ask for a Roman numeral of any length. */
const HIGHEST = 32_767;
const LEVELS = 9;
const BULLET = "•";
/** Such as 7, 07 or ７, and nothing for a level that shows no number. */
const FIGURES = /^\p{Nd}*$/u;

/** What the lists of a document look like. */
export class Numbering {
  readonly #root: XmlElement | undefined;
  readonly #styles: Styles;
  readonly #lists = new Map<string, List | null>();

  /** `root` is the `w:numbering` of a document that has lists. */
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
      if (start !== undefined) starts.set(at, clamp(start, 0, HIGHEST));
    }
    return { definition, levels, starts };
  }

  /** A definition may leave its levels to a list style, which has them from a definition of its own. */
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
  // A format without a name stands there twice, the second time for programs that don't know it.
  const format = level.child("w:numFmt") ?? level.at("mc:AlternateContent", "mc:Choice", "w:numFmt");
  const isBullet = format?.attr("w:val") === "bullet";
  const { font = "", isHidden = false } = statedLook(level.child("w:rPr"));
  const text = level.child("w:lvlPicBulletId") ? BULLET : (value("w:lvlText") ?? "");
  const gap = value("w:suff");
  return {
    element: level,
    start: clamp(level.child("w:start")?.int("w:val") ?? 0, 0, HIGHEST),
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
  // Word's own second bullet is the letter in the shape of a ring.
  if (text === "o" && /^courier/i.test(font)) return "◦";
  return asShown(text, font).replace(/[\ue000-\uf8ff]/g, BULLET);
}

/** The numbers that one text of a document has reached. */
export class ListCounter {
  readonly #reached = new Map<string, (number | undefined)[]>();
  readonly #begun = new Set<string>();

  constructor(
    private readonly numbering: Numbering,
    private readonly styles: Styles,
  ) {}

  /** The label of the next paragraph with these properties; nothing for one that shows none. */
  next(properties: XmlElement | undefined): Label | undefined {
    const place = this.styles.listPlace(properties);
    const list = place.list === undefined ? undefined : this.numbering.list(place.list);
    if (place.list === undefined || !list) return undefined;
    const linked = place.style === undefined ? -1 : list.levels.findIndex((level) => level?.style === place.style);
    const at = place.level ?? Math.max(0, linked);
    const level = list.levels[at];
    if (!level) return undefined;
    const counted = getOrCreate(this.#reached, list.definition, () => []);
    // A paragraph that somebody proposes to delete shows its number, and the next one has the same.
    const isLeaving = Boolean(properties?.at("w:rPr", "w:del") ?? properties?.at("w:rPr", "w:moveFrom"));
    const reached = isLeaving ? [...counted] : counted;
    const startOf = (depth: number) => list.starts.get(depth) ?? list.levels[depth]?.start ?? 1;
    const beginsAnew = list.starts.has(at) && !this.#begun.has(`${place.list} ${at}`);
    if (!isLeaving) this.#begun.add(`${place.list} ${at}`);
    // A level that was passed over counts as begun.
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

  /** A label looks like its paragraph's mark, but for what its level states. */
  #isCapital(properties: XmlElement | undefined, level: Level): boolean {
    const mark = properties?.child("w:rPr");
    const style = this.styles.characterLook(mark?.child("w:rStyle")?.attr("w:val"));
    const own = { ...statedLook(mark), ...statedLook(level.element.child("w:rPr")) };
    return lookOver(this.styles.paragraphLook(properties), style, own).isCapital ?? false;
  }
}
