/** Reads the records before the sheets. */
import { readIfComplete } from "../../../../shared/index.ts";
import type { CellFont, CellStyle, DefinedName, RichTextRun } from "../../../book/index.ts";
import { sheetPrefix } from "../../../formulas/index.ts";
import { readCellFormat, withExactColors } from "./cell-formats.ts";
import { Colors } from "./colors.ts";
import { fontAt, readFont } from "./fonts.ts";
import { type FormulaNames, formulaText } from "./formulas.ts";
import { freeName, nameFreer } from "./free-names.ts";
import { BIFF, type BiffRecord, Fields, joinedBytes, recordsFrom } from "./records.ts";
import { readRichTexts } from "./shared-texts.ts";

export interface SheetEntry {
  readonly name: string;
  /** The offset at which the sheet's records begin. */
  readonly start: number;
  readonly state?: "hidden" | "veryHidden";
  readonly isChart: boolean;
}

export interface Globals extends FormulaNames {
  readonly sheets: readonly SheetEntry[];
  readonly colors: Colors;
  readonly fontAt: (index: number) => CellFont | undefined;
  /** The cells' formats by their indexes. Undefined for those that look like an empty cell. */
  readonly styles: readonly (CellStyle | undefined)[];
  readonly richTexts: ReadonlyMap<number, readonly RichTextRun[]>;
  readonly definedNames: readonly DefinedName[];
  /** Replaces the names in a cell's formula by the current ones of the workbook. */
  readonly renamed: (formula: string) => string;
  readonly activeTab: number;
  readonly isLocked: boolean;
  readonly passwordHash?: string;
  readonly codeName?: string;
  /** The pictures of all sheets. */
  readonly drawingGroup: readonly Uint8Array[];
}

const STATES = [undefined, "hidden", "veryHidden"] as const;
const CHART_SHEET = 2;
/** The predefined formats for currencies and dates differ by country. Files contain their own versions of these. */
const STANDARD_FORMATS = 50;
const DEFAULT_THEME = 124_226;
const OWN_BOOK = 0x0401;
const BUILT_IN_NAMES = new Map([
  [0x04, "_xlnm.Database"],
  [0x05, "_xlnm.Criteria"],
  [0x03, "_xlnm.Extract"],
  [0x06, "_xlnm.Print_Area"],
  [0x07, "_xlnm.Print_Titles"],
  [0x0d, "_xlnm._FilterDatabase"],
]);

function readSheetEntry(record: Fields): SheetEntry {
  const start = record.u32();
  const state = STATES[record.u8() & 3];
  const isChart = record.u8() === CHART_SHEET;
  return { start, isChart, name: record.shortText(), ...(state && { state }) };
}

interface NameRecord {
  readonly name: string;
  readonly hidden: boolean;
  /** The name refers to a macro function or to a function of a newer program. */
  readonly isFunction: boolean;
  /** The number of the name's sheet, counted from 1, or 0 for the whole workbook. */
  readonly sheet: number;
  readonly formula: Uint8Array;
}

function readName(record: Fields): NameRecord {
  const flags = record.u16();
  const length = record.skip(1).u8();
  const size = record.u16();
  const sheet = record.skip(2).u16();
  const text = record.skip(4).letters(length);
  const name = flags & 0x20 ? (BUILT_IN_NAMES.get(text.charCodeAt(0)) ?? "") : text;
  const isFunction = (flags & 0x0e) !== 0 || name.startsWith("_xlfn.");
  return { name, hidden: (flags & 1) !== 0, isFunction, sheet, formula: record.take(size) };
}

/** The sheets that formulas refer to by the number of an entry. */
function sheetNamer(
  sheets: readonly SheetEntry[],
  entries: readonly (readonly [number, number, number])[],
  own: number,
) {
  return (entry: number) => {
    const [book, first = -1, last = -1] = entries[entry] ?? [];
    const [from, to] = [sheets[first], sheets[last]];
    if (book !== own || !from || !to) return undefined;
    return from === to ? sheetPrefix(from.name) : sheetPrefix(from.name, to.name);
  };
}

/** The 16-bit hash of a password. Undefined if there is none. */
export const hashText = (hash: number) => (hash === 0 ? undefined : hash.toString(16).toUpperCase().padStart(4, "0"));

export function readGlobals(stream: Uint8Array): Globals {
  const colors = new Colors();
  const fonts: CellFont[] = [];
  const sheets: SheetEntry[] = [];
  const numberFormats = new Map<number, string>();
  const cellFormats: Uint8Array[] = [];
  const exactColors = new Map<number, Uint8Array>();
  const names: NameRecord[] = [];
  const books: boolean[] = [];
  const sheetEntries: [number, number, number][] = [];
  const drawingGroup: Uint8Array[] = [];
  let texts: BiffRecord | undefined;
  let activeTab = 0;
  let isLocked = false;
  let passwordHash: string | undefined;
  let codeName: string | undefined;
  const fontRecords: Uint8Array[] = [];

  const readers = new Map<number, (fields: Fields, record: BiffRecord) => unknown>([
    [BIFF.font, (_, { data }) => fontRecords.push(data)],
    [BIFF.palette, (fields) => colors.readPalette(fields)],
    [BIFF.numberFormat, (fields) => numberFormats.set(fields.u16(), fields.text())],
    [BIFF.format, (_, { data }) => cellFormats.push(data)],
    [BIFF.formatExtension, (fields, { data }) => exactColors.set(fields.skip(14).u16(), data)],
    [BIFF.sheet, (fields) => sheets.push(readSheetEntry(fields))],
    [BIFF.name, (fields) => names.push(readName(fields))],
    [BIFF.supportingBook, (fields) => books.push(fields.left === 4 && fields.skip(2).u16() === OWN_BOOK)],
    [
      BIFF.externSheet,
      (_, { data, more }) => {
        const fields = new Fields(joinedBytes([data, ...more]));
        for (let left = fields.u16(); left > 0; left--) sheetEntries.push([fields.u16(), fields.i16(), fields.i16()]);
      },
    ],
    [
      BIFF.theme,
      (fields) => {
        if (fields.skip(12).u32() !== DEFAULT_THEME) colors.theme = [];
      },
    ],
    [
      BIFF.window1,
      (fields) => {
        activeTab = fields.skip(10).u16();
      },
    ],
    [
      BIFF.protect,
      (fields) => {
        isLocked = fields.u16() !== 0;
      },
    ],
    [
      BIFF.password,
      (fields) => {
        passwordHash = hashText(fields.u16());
      },
    ],
    [
      BIFF.codeName,
      (fields) => {
        codeName = fields.text();
      },
    ],
    [BIFF.drawingGroup, (_, { data, more }) => drawingGroup.push(data, ...more)],
    [
      BIFF.sharedStrings,
      (_, record) => {
        texts = record;
      },
    ],
  ]);
  for (const record of recordsFrom(stream, 0))
    readIfComplete(() => readers.get(record.type)?.(new Fields(record.data), record));

  // The palette can follow after the fonts that use its colours.
  for (const data of fontRecords) fonts.push(readIfComplete(() => readFont(new Fields(data), colors)) ?? {});
  const fontOf = (index: number) => fontAt(fonts, index);
  const numberFormatAt = (id: number) =>
    id < STANDARD_FORMATS && !isCurrency(id) ? id : (numberFormats.get(id) ?? id);
  const defaultFont = fontOf(0);
  const styles = cellFormats.map((data, index) => {
    const style =
      readIfComplete(() => readCellFormat(new Fields(data), { colors, fontAt: fontOf, numberFormatAt })) ?? {};
    const exact = exactColors.get(index);
    const full = (exact && readIfComplete(() => withExactColors(style, new Fields(exact).skip(16), colors))) ?? style;
    const { font, ...others } = full;
    return font === defaultFont && Object.keys(others).length === 0 ? undefined : full;
  });
  const shared = texts;
  const formulaNames: FormulaNames = {
    sheetsOf: sheetNamer(sheets, sheetEntries, books.indexOf(true)),
    nameAt: (index) => freeName(names[index - 1]?.name ?? "") || undefined,
  };
  return {
    ...formulaNames,
    sheets,
    colors,
    fontAt: fontOf,
    styles,
    richTexts: (shared && readIfComplete(() => readRichTexts(shared, fontOf))) ?? new Map(),
    renamed: nameFreer(names.map(({ name }) => name)),
    definedNames: definedNamesOf(names, sheets, formulaNames),
    activeTab,
    isLocked,
    ...(passwordHash && { passwordHash }),
    ...(codeName && { codeName }),
    drawingGroup,
  };
}

const isCurrency = (id: number) => (id >= 5 && id <= 8) || (id >= 41 && id <= 44);

const AREA = /!\$?([A-Z]{1,3})?\$?(\d+)?(?::\$?([A-Z]{1,3})?\$?(\d+)?)?/g;

/** Print areas and filters are always absolute, although some programs store them as relative references. */
function fixedArea(_: string, left = "", top = "", right = "", bottom = ""): string {
  const [first, last] = [left && `$${left}`, right && `$${right}`];
  const [start, end] = [first + (top && `$${top}`), last + (bottom && `$${bottom}`)];
  return `!${start}${end && `:${end}`}`;
}

/** Other programs refuse a package in which a name occurs twice with the same scope. */
function definedNamesOf(
  records: readonly NameRecord[],
  sheets: readonly SheetEntry[],
  names: FormulaNames,
): DefinedName[] {
  const found = new Map<string, DefinedName>();
  for (const { name, hidden, isFunction, sheet, formula } of records) {
    const text = isFunction ? undefined : formulaText(formula, names);
    // References to other workbooks can't be resolved, but formulas still use the name.
    const ref = name.startsWith("_xlnm.")
      ? text?.replace(AREA, fixedArea)
      : (text ?? (isFunction ? undefined : "#REF!"));
    const scope = sheets[sheet - 1]?.name;
    const key = `${sheet} ${name.toLowerCase()}`;
    if (!name || !ref || found.has(key)) continue;
    found.set(key, { name: freeName(name), ref, ...(scope && { scope }), ...(hidden && { hidden }) });
  }
  return [...found.values()];
}
