import { xmlTag } from "../../../ooxml/portable.ts";
import { getOrCreate } from "../../../shared/index.ts";
import type { CellFont, CellStyle } from "../model/style.ts";
import { listTag, mainPart, off, on } from "./markup.ts";
import { alignmentXml, borderXml, fillXml, fontContentXml } from "./style-pieces.ts";

/** Lower numbers belong to the formats that every program has. */
const FIRST_OWN_FORMAT = 164;
const FIXED_FILLS = [fillXml({ type: "pattern", pattern: "none" }), fillXml({ type: "pattern", pattern: "gray125" })];

/** Stores each distinct piece of markup once, and returns its index. */
class Pieces {
  readonly #places: Map<string, number>;

  constructor(...fixed: readonly string[]) {
    this.#places = new Map(fixed.map((xml, place) => [xml, place]));
  }

  placeOf(xml: string): number {
    return getOrCreate(this.#places, xml, () => this.#places.size);
  }

  get list(): string[] {
    return [...this.#places.keys()];
  }
}

/** The distinct looks of all cells, while a workbook is written. */
export class StyleRegistry {
  readonly #fonts: Pieces;
  readonly #fills = new Pieces(...FIXED_FILLS);
  readonly #borders = new Pieces(borderXml({}));
  readonly #formats = new Pieces(xmlTag("xf", { numFmtId: 0, fontId: 0, fillId: 0, borderId: 0, xfId: 0 }));
  readonly #numberFormats = new Pieces();
  readonly #conditional = new Pieces();
  /** Many cells share one record, which is looked at only once. */
  readonly #known = new Map<CellStyle, number>();

  constructor(defaultFont: CellFont = { size: 11, name: "Calibri", family: 2 }) {
    this.#fonts = new Pieces(xmlTag("font", {}, fontContentXml(defaultFont)));
  }

  /** The index by which a cell names its look; 0 is the default one. */
  register(style: CellStyle | undefined): number {
    return style ? getOrCreate(this.#known, style, () => this.#formats.placeOf(this.#formatXml(style))) : 0;
  }

  /** The index by which a conditional format names the formats that it changes. */
  registerConditional({ font, fill, border, numberFormat, alignment }: CellStyle): number {
    const xml =
      (font ? xmlTag("font", {}, fontContentXml(font)) : "") +
      (typeof numberFormat === "string"
        ? xmlTag("numFmt", { numFmtId: this.#numberFormatId(numberFormat), formatCode: numberFormat })
        : "") +
      (fill ? fillXml(fill) : "") +
      (alignment ? alignmentXml(alignment) : "") +
      (border ? borderXml(border) : "");
    return this.#conditional.placeOf(xmlTag("dxf", {}, xml));
  }

  #numberFormatId(format: string | number = 0): number {
    if (typeof format === "number") return format;
    return format === "General" ? 0 : FIRST_OWN_FORMAT + this.#numberFormats.placeOf(format);
  }

  #formatXml({ font, fill, border, alignment, numberFormat, locked, hidden }: CellStyle): string {
    const numFmtId = this.#numberFormatId(numberFormat);
    const fontId = font ? this.#fonts.placeOf(xmlTag("font", {}, fontContentXml(font))) : 0;
    const fillId = fill ? this.#fills.placeOf(fillXml(fill)) : 0;
    const borderId = border ? this.#borders.placeOf(borderXml(border)) : 0;
    const placed = alignment ? alignmentXml(alignment) : "";
    const isAligned = placed !== "" && placed !== "<alignment/>";
    const isProtected = locked === false || hidden === true;
    return xmlTag(
      "xf",
      {
        numFmtId,
        fontId,
        fillId,
        borderId,
        xfId: 0,
        applyNumberFormat: on(numFmtId),
        applyFont: on(fontId),
        applyFill: on(fillId),
        applyBorder: on(borderId),
        applyAlignment: on(isAligned),
        applyProtection: on(isProtected),
      },
      (isAligned ? placed : "") +
        (isProtected ? xmlTag("protection", { locked: off(locked), hidden: on(hidden) }) : ""),
    );
  }

  toXml(): string {
    const numberFormats = this.#numberFormats.list.map((formatCode, at) =>
      xmlTag("numFmt", { numFmtId: FIRST_OWN_FORMAT + at, formatCode }),
    );
    return mainPart(
      "styleSheet",
      listTag("numFmts", numberFormats) +
        listTag("fonts", this.#fonts.list) +
        listTag("fills", this.#fills.list) +
        listTag("borders", this.#borders.list) +
        '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
        listTag("cellXfs", this.#formats.list) +
        '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>' +
        listTag("dxfs", this.#conditional.list),
    );
  }
}
