import { isDeepStrictEqual } from "node:util";
import { SPREADSHEET_NS, xmlTag } from "../../../../ooxml/index.ts";
import { getOrCreate, maxOf } from "../../../../shared/index.ts";
import type { BorderEdge, CellStyle, WorkbookStyleEdit } from "../../../../shared/workbook/index.ts";
import { parseRoot } from "../../package/index.ts";
import { isCheckbox } from "../../reading/formats/checkboxes.ts";
import { colorTag, valTag, words } from "../draft/markup.ts";
import { withPrefix, XmlNode } from "../draft/node.ts";
import { type DraftParts, officeType } from "../draft/parts.ts";
import { addComplement, setComplement, storedComplements } from "./checkboxes.ts";

const STYLES_ORDER = words(
  "numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst",
);
const FONT_ORDER = words("b i strike condense extend outline shadow u vertAlign sz color name family charset scheme");
const BORDER_ORDER = words("start left end right top bottom diagonal vertical horizontal");
const FORMAT_ORDER = words("alignment protection extLst");
/** The borders of a cell: the property of an edit, the element, and the element's name in strict files. */
const EDGES = [
  ["borderLeft", "left", "start"],
  ["borderRight", "right", "end"],
  ["borderTop", "top", "top"],
  ["borderBottom", "bottom", "bottom"],
] as const;
const FIRST_CUSTOM_FORMAT = 164;
/** The built-in number formats that are the same in every locale. */
const BUILT_IN = new Map([
  ["General", 0],
  ["0", 1],
  ["0.00", 2],
  ["#,##0", 3],
  ["#,##0.00", 4],
  ["0%", 9],
  ["0.00%", 10],
  ["@", 49],
]);

const PLAIN = {
  fonts: ['<font><sz val="11"/><name val="Calibri"/></font>'],
  fills: ['<fill><patternFill patternType="none"/></fill>', '<fill><patternFill patternType="gray125"/></fill>'],
  borders: ["<border><left/><right/><top/><bottom/><diagonal/></border>"],
  cellXfs: ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>'],
  dxfs: [],
} as const;
type ListName = keyof typeof PLAIN;

/**
 * The replaced format. Properties that the new one shares with it are copied from its XML, which can express more, such
 * as theme colours.
 */
interface Former {
  readonly format: XmlNode;
  readonly font: XmlNode;
  readonly border: XmlNode;
  isKept(property: keyof WorkbookStyleEdit): boolean;
}

function editFont(font: XmlNode, edit: WorkbookStyleEdit, former?: Former): void {
  const put = (name: string, wanted: unknown, xml = `<${name}/>`) => {
    if (wanted) font.put(xml, FONT_ORDER);
    else if (wanted !== undefined) font.drop(name);
  };
  put("b", edit.bold);
  put("i", edit.italic);
  put("strike", edit.strikethrough);
  put("u", edit.underline ?? edit.underlineStyle, xmlTag("u", { val: edit.underlineStyle }));
  put("sz", edit.fontSize, valTag("sz", edit.fontSize));
  const color = former?.isKept("fontColor") && former.font.child("color");
  put("color", edit.fontColor, color ? String(color) : colorTag("color", edit.fontColor ?? undefined));
  put("name", edit.fontFamily, valTag("name", edit.fontFamily));
  // A theme font would override the font name.
  if (edit.fontFamily) font.drop("scheme", "family", "charset");
  if (former?.isKept("fontFamily"))
    for (const name of ["scheme", "family", "charset"])
      put(name, former.font.child(name), String(former.font.child(name)));
}

function editBorder(border: XmlNode, edit: WorkbookStyleEdit, former?: Former): void {
  for (const [key, usual, strict] of EDGES) {
    const [edge, side] = [edit[key], border.child(strict) ? strict : usual];
    const kept = former?.isKept(key) && former.border.child(side);
    if (edge !== undefined)
      border.put(
        kept ? String(kept) : xmlTag(side, { style: edge?.style }, colorTag("color", edge?.color)),
        BORDER_ORDER,
      );
  }
  const { borderDiagonal: diagonal, diagonalUp, diagonalDown } = edit;
  if (diagonal || (diagonal === null && border.child("diagonal")?.attr("style")))
    border.put(xmlTag("diagonal", { style: diagonal?.style }, colorTag("color", diagonal?.color)), BORDER_ORDER);
  if (diagonalUp !== undefined) border.set({ diagonalUp: diagonalUp || null });
  if (diagonalDown !== undefined) border.set({ diagonalDown: diagonalDown || null });
}

const edgeLook = (edge: BorderEdge | null | undefined) =>
  edge ? `${edge.style} ${(edge.color ?? "#000000").toUpperCase()}` : "";

/** The properties of an edit, with defaults for those that it doesn't set. */
function lookOfEdit(edit: WorkbookStyleEdit) {
  const { fontColor, fillColor, horizontalAlignment: horizontal } = edit;
  const edges = EDGES.flatMap(([key]) => (edit[key] === undefined ? [] : [[key, edgeLook(edit[key])]]));
  return {
    ...edit,
    ...(fontColor !== undefined && { fontColor: (fontColor ?? "#000000").toUpperCase() }),
    ...(fillColor !== undefined && { fillColor: (fillColor ?? "").toUpperCase() }),
    ...(horizontal !== undefined && { horizontalAlignment: horizontal ?? "general" }),
    ...Object.fromEntries(edges),
    ...(edit.borderDiagonal !== undefined && { borderDiagonal: edgeLook(edit.borderDiagonal) }),
  };
}

function lookOf(style: CellStyle) {
  return {
    fontFamily: style.fontFamily,
    fontSize: style.fontSize,
    bold: style.bold,
    italic: style.italic,
    underline: style.underline,
    strikethrough: style.strikethrough,
    wrapText: style.wrapText,
    fontColor: (style.fontColor ?? "#000000").toUpperCase(),
    fillColor: (style.fillColor ?? "").toUpperCase(),
    horizontalAlignment: style.horizontalAlignment ?? "general",
    verticalAlignment: style.verticalAlignment ?? "bottom",
    shrinkToFit: style.shrinkToFit ?? false,
    textRotation: style.textRotation ?? 0,
    indent: style.indent ?? 0,
    numberFormat: style.numberFormat ?? "General",
    protectionLocked: !style.unlocked,
    protectionHidden: style.hidesFormula ?? false,
    ...Object.fromEntries(EDGES.map(([key]) => [key, edgeLook(style[key])])),
    diagonalUp: style.diagonalUp,
    diagonalDown: style.diagonalDown,
    borderDiagonal: edgeLook(style.diagonalUp || style.diagonalDown ? style.borderDiagonal : undefined),
  };
}

/** Properties that files can express in more ways than an edit, such as theme colours and theme fonts. */
const SAID_BY_FILE = new Set(["fontFamily", "fontSize", "fontColor", "fillColor", ...EDGES.map(([key]) => key)]);

/**
 * The edit without properties that the format already has. Typing into a cell sends its whole format, and a theme font,
 * for example, must not be replaced by its name.
 */
function changedIn(own: CellStyle | undefined, edit: FormatEdit): FormatEdit {
  if (!own) return edit;
  const [before, after]: readonly Readonly<Record<string, unknown>>[] = [lookOf(own), lookOfEdit(edit)];
  // Fill patterns aren't read, so the fill counts as changed whenever a colour is set.
  const isShown = (name: string) => before?.[name] === after?.[name] && !(name === "fillColor" && !edit.fillColor);
  return Object.fromEntries(Object.entries(edit).filter(([name]) => !SAID_BY_FILE.has(name) || !isShown(name)));
}

/**
 * An edit that can also make a cell a checkbox. Checkboxes come from validations, but files store them in the format.
 */
export interface FormatEdit extends WorkbookStyleEdit {
  readonly checkbox?: boolean;
}

/** The table of formats. New ones are appended unless there is an equal one. */
export class StyleTable {
  readonly #edited = new Map<string, number>();
  readonly #known = new WeakMap<FormatEdit, Map<number, number>>();
  readonly #replaced = new WeakMap<FormatEdit, Map<number, number>>();
  readonly #checkboxes = new Map<number, boolean>();
  #complements: number[] | undefined;
  readonly #indexes = new Map<ListName, Map<string, number>>();
  #path: string | undefined;

  constructor(
    private readonly parts: DraftParts,
    private readonly bookPath: string,
    /** The file's formats as the reader gives them, by index. */
    private readonly looks: readonly CellStyle[],
  ) {}

  get hasCheckboxes(): boolean {
    this.#complements ??= storedComplements(this.parts, this.bookPath);
    return this.#complements.length > 0;
  }

  isCheckbox(index: number): boolean {
    return (
      this.hasCheckboxes &&
      getOrCreate(this.#checkboxes, index, () =>
        isCheckbox(parseRoot(String(this.#list("cellXfs").children[index] ?? "")), this.#complements ?? []),
      )
    );
  }

  /**
   * The format of a cell whose whole format was replaced, as by an undo: the default format with this edit. If that
   * looks the same as the previous format, the cell keeps the previous one. Otherwise, it only keeps theme colours and
   * fonts that the edit repeats.
   */
  replaced(index: number, edit: FormatEdit): number {
    return getOrCreate(
      getOrCreate(this.#replaced, edit, () => new Map<number, number>()),
      index,
      () => {
        const [plain, own] = [this.looks[0], this.looks[index]];
        if (!plain || !own) return this.edited(this.reset(index), edit);
        const isAlike = isDeepStrictEqual({ ...lookOf(plain), ...lookOfEdit(edit) }, lookOf(own));
        if (isAlike && !edit.underlineStyle) return index;
        const base = this.reset(index);
        return this.#formatFor(base, this.#formatWith(base, edit, this.#formerOf(index, own, edit)));
      },
    );
  }

  #formerOf(index: number, own: CellStyle, edit: FormatEdit): Former {
    const format = this.#copy("cellXfs", index);
    const [before, after]: readonly Readonly<Record<string, unknown>>[] = [lookOf(own), lookOfEdit(edit)];
    return {
      format,
      font: this.#copy("fonts", format.int("fontId")),
      border: this.#copy("borders", format.int("borderId")),
      isKept: (property) => Boolean(edit[property]) && before?.[property] === after?.[property],
    };
  }

  /** The format after a reset. A checkbox remains one. */
  reset(index: number): number {
    return this.isCheckbox(index) ? this.edited(0, { checkbox: true }) : 0;
  }

  edited(base: number, edit: FormatEdit): number {
    // Results are first looked up by the edit's identity, since thousands of cells share the same record.
    return getOrCreate(
      getOrCreate(this.#known, edit, () => new Map<number, number>()),
      base,
      () =>
        getOrCreate(this.#edited, base + JSON.stringify(edit), () =>
          this.#formatFor(base, this.#formatWith(base, edit)),
        ),
    );
  }

  differential(xml: string): number {
    return this.#intern("dxfs", withPrefix(xml, this.#root().prefix));
  }

  numberFormat(formatCode: string): number {
    const builtIn = BUILT_IN.get(formatCode);
    if (builtIn !== undefined) return builtIn;
    const list = this.#root().ensure("numFmts", STYLES_ORDER);
    const known = list.children.find((format) => format.attr("formatCode") === formatCode)?.int("numFmtId");
    if (known !== undefined) return known;
    const numFmtId =
      maxOf(
        [
          FIRST_CUSTOM_FORMAT - 1,
          ...this.#root()
            .find("numFmt")
            .map((format) => format.int("numFmtId") ?? 0),
        ],
        0,
      ) + 1;
    list.add(xmlTag("numFmt", { numFmtId, formatCode }));
    list.recount();
    return numFmtId;
  }

  #checkboxComplement(): number {
    if (!this.hasCheckboxes) this.#complements = [addComplement(this.parts, this.bookPath)];
    return this.#complements?.[0] ?? 0;
  }

  #formatWith(base: number, wanted: FormatEdit, former?: Former): string {
    const edit = changedIn(this.looks[base], wanted);
    const format = this.#copy("cellXfs", base);
    const font = this.#copy("fonts", format.int("fontId"));
    const border = this.#copy("borders", format.int("borderId"));
    this.#list("fills");
    editFont(font, edit, former);
    editBorder(border, edit, former);
    if (font.changed) format.set({ fontId: this.#intern("fonts", String(font)), applyFont: 1 });
    if (border.changed) format.set({ borderId: this.#intern("borders", String(border)), applyBorder: 1 });
    if (edit.fillColor !== undefined) {
      const solid =
        edit.fillColor &&
        `<fill><patternFill patternType="solid">${colorTag("fgColor", edit.fillColor)}</patternFill></fill>`;
      const kept = former?.isKept("fillColor") ? former.format.int("fillId") : undefined;
      format.set({
        fillId: kept ?? (solid ? this.#intern("fills", withPrefix(solid, format.prefix)) : 0),
        applyFill: 1,
      });
    }
    // Built-in number formats differ by country, so an unchanged one keeps its id. Its code would be a fixed format.
    const isOwn = edit.numberFormat === this.looks[base]?.numberFormat;
    if (edit.numberFormat && !isOwn)
      format.set({ numFmtId: this.numberFormat(edit.numberFormat), applyNumberFormat: 1 });
    const { horizontalAlignment: horizontal, verticalAlignment: vertical } = edit;
    const { wrapText, shrinkToFit, textRotation, indent } = edit;
    // Copied formats include the locking. As cells are locked by default, that is only written if it changes something.
    const protection = format.child("protection");
    const isLocked = !["0", "false"].includes(protection?.attr("locked") ?? "");
    const isHidden = ["1", "true"].includes(protection?.attr("hidden") ?? "");
    const locked = edit.protectionLocked === isLocked ? undefined : edit.protectionLocked;
    const hidden = edit.protectionHidden === isHidden ? undefined : edit.protectionHidden;
    const groups = [
      ["alignment", "applyAlignment", { horizontal, vertical, wrapText, shrinkToFit, textRotation, indent }],
      ["protection", "applyProtection", { locked, hidden }],
    ] as const;
    for (const [name, applies, changes] of groups) {
      if (Object.values(changes).some((value) => value !== undefined))
        format
          .set({ [applies]: 1 })
          .ensure(name, FORMAT_ORDER)
          .set(changes);
    }
    if (edit.checkbox !== undefined && edit.checkbox !== this.isCheckbox(base))
      setComplement(format, edit.checkbox ? this.#checkboxComplement() : undefined);
    return String(format);
  }

  /** The index of a format. An unchanged one keeps its own index, even if the file has several equal ones. */
  #formatFor(base: number, xml: string): number {
    return xml === String(this.#list("cellXfs").children[base] ?? "") ? base : this.#intern("cellXfs", xml);
  }

  #root(): XmlNode {
    const { parts, bookPath } = this;
    this.#path ??= parts.linked(bookPath, "styles")[0];
    if (!this.#path) {
      this.#path = parts.createOnly(
        "xl/styles.xml",
        officeType("spreadsheetml.styles"),
        `<styleSheet xmlns="${SPREADSHEET_NS}"/>`,
      );
      parts.link(bookPath, "styles", this.#path);
      for (const name of ["fonts", "fills", "borders", "cellXfs"] as const) this.#list(name);
    }
    return parts.tree(this.#path);
  }

  #list(name: ListName): XmlNode {
    const list = this.#root().ensure(name, STYLES_ORDER);
    if (list.children.length > 0) return list;
    for (const item of PLAIN[name]) list.add(item);
    list.recount();
    return list;
  }

  #copy(name: ListName, index = 0): XmlNode {
    const { children } = this.#list(name);
    return XmlNode.parse(String(children[index] ?? children[0]));
  }

  #intern(name: ListName, xml: string): number {
    const list = this.#list(name);
    const indexes = getOrCreate(
      this.#indexes,
      name,
      () => new Map(list.children.map((item, at) => [String(item), at] as const).reverse()),
    );
    return getOrCreate(indexes, xml, () => {
      list.add(XmlNode.parse(xml));
      list.recount();
      return list.children.length - 1;
    });
  }
}
