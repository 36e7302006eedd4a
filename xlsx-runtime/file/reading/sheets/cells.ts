/** Decodes the cells of a row from the bytes of the sheet. The speed of reading mainly depends on this code. */
import { decodeCharRefs, getAttr } from "../../../../ooxml/portable.ts";
import { MAX_CELL_TEXT, type WorkbookCellRecord } from "../../../../shared/workbook/index.ts";
import { LOST_INPUT, whatIfFormula } from "../../../formulas/index.ts";
import {
  decimalAt,
  parseRoot,
  type RowSpan,
  type SharedStrings,
  TagCursor,
  type XmlBytes,
} from "../../package/index.ts";
import { finite } from "../attributes.ts";
import type { Palette } from "../formats/colors.ts";
import { formatsOf } from "../formats/styles.ts";
import { type CellText, plainText, textOf } from "./rich-text.ts";

export interface CellContext {
  readonly strings: SharedStrings;
  /** The shared texts that have been decoded so far. */
  readonly decoded: (CellText | undefined)[];
  readonly palette: Palette;
  readonly date1904: boolean;
}

/** `formula` is unchanged from the file. It is empty for a cell that uses the shared formula `si`. */
export interface StoredCell extends WorkbookCellRecord {
  si?: number;
}

export function cellsOfRow(
  bytes: XmlBytes,
  span: RowSpan,
  first: number,
  last: number,
  context: CellContext,
): StoredCell[] {
  const tag = new TagCursor(bytes, span.start, span.end);
  const cells: StoredCell[] = [];
  let column = -1;
  while (tag.next()) {
    if (tag.closing || !tag.is("c")) continue;
    const stated = tag.column();
    column = stated < 0 ? column + 1 : stated;
    if (column < first || column > last) continue;
    const cell: StoredCell = { row: span.row, column, value: null };
    const style = tag.count("s");
    if (style > 0) cell.styleIndex = style;
    const { start, end } = tag;
    if (!tag.empty) readContent(tag, cell, context);
    // A cell with metadata of its own has a dynamic array formula.
    if (cell.isFixedArray && getAttr(bytes.toString("utf8", start, end), "cm") !== undefined) delete cell.isFixedArray;
    if (style > 0 || cell.value !== null || cell.formula !== undefined) cells.push(cell);
  }
  return cells;
}

/** Identifies the type of a cell by its first letter. "str" has another code, to distinguish it from "s". */
const TYPE = { shared: 0x73, boolean: 0x62, date: 0x64, number: 0x6e, text: 0 } as const;

function readContent(tag: TagCursor, cell: StoredCell, context: CellContext): void {
  const { bytes } = tag;
  let type: number | undefined = TYPE.number;
  if (tag.find("t")) type = tag.valueEnd - tag.valueStart === 1 ? bytes[tag.valueStart] : TYPE.text;
  while (tag.next() && !(tag.closing && tag.is("c"))) {
    if (tag.closing) continue;
    if (tag.is("v")) {
      const start = tag.end;
      if (tag.empty) continue;
      tag.next();
      readValue(bytes, start, tag.start, type, cell, context);
    } else if (tag.is("f")) readFormula(tag, cell);
    else if (tag.is("is")) {
      const { start } = tag;
      tag.skipElement("is");
      Object.assign(cell, decodeText(bytes, start, tag.end, context.palette));
    }
  }
}

const DAY_SECONDS = 86_400;

/**
 * Corrects times that are stored with only 15 digits, as by some programs. A stored 8:30 would otherwise be less than a
 * computed one.
 */
function wholeTime(number: number): number {
  if (Number.isInteger(number)) return number;
  const time = Math.round(number * DAY_SECONDS) / DAY_SECONDS;
  const isNear = time !== number && Math.abs(time - number) <= Math.abs(number) * 1e-14;
  return isNear && Number(time.toPrecision(15)) === number ? time : number;
}

function readValue(
  bytes: XmlBytes,
  start: number,
  end: number,
  type: number | undefined,
  cell: StoredCell,
  context: CellContext,
): void {
  if (type === TYPE.number || type === TYPE.shared) {
    const plain = decimalAt(bytes, start, end);
    const number = plain >= 0 ? plain : finite(bytes.toString("latin1", start, end));
    if (number === undefined) cell.value = characterData(bytes, start, end) || null;
    else if (type === TYPE.number) cell.value = wholeTime(number);
    else {
      const text = sharedText(number, context);
      cell.value = text?.value ?? null;
      if (text?.rich) cell.rich = text.rich;
    }
    return;
  }
  const text = characterData(bytes, start, end);
  if (type === TYPE.boolean) cell.value = text ? /^\s*(1|true)\s*$/i.test(text) : null;
  else cell.value = (type === TYPE.date ? serialOfDate(text, context.date1904) : undefined) ?? shown(plainText(text));
}

function readFormula(tag: TagCursor, cell: StoredCell): void {
  const type = tag.attr("t");
  if (type === "dataTable") {
    readWhatIf(tag, cell);
    return;
  }
  const si = type === "shared" ? tag.count("si") : -1;
  const filled = type === "array" ? tag.attr("ref") : undefined;
  const start = tag.end;
  const text = !tag.empty && tag.next() ? plainText(characterData(tag.bytes, start, tag.start)).trim() : "";
  if (si >= 0 && si <= 0xffff_ffff) cell.si = si;
  if (text || cell.si !== undefined) cell.formula = text;
  if (text && filled && filled.length <= 64) Object.assign(cell, { arrayRef: filled, isFixedArray: true });
}

function readWhatIf(tag: TagCursor, cell: StoredCell): void {
  const has = (name: string) => /^(1|true)$/.test(tag.attr(name) ?? "");
  const ref = tag.attr("ref") ?? "";
  if (ref.length > 64) return;
  // An input cell is also included if it was deleted.
  const [first, second] = ["1", "2"].map((at) => (has(`del${at}`) ? LOST_INPUT : tag.attr(`r${at}`)));
  const inputs = has("dt2D")
    ? { rowInput: first, columnInput: second }
    : { [has("dtr") ? "rowInput" : "columnInput"]: first };
  const formula = whatIfFormula({ ref, ...inputs });
  if (formula) Object.assign(cell, { formula, arrayRef: ref });
}

/**
 * The maximum number of bytes that are read of a text. Even with escaped characters, this is enough for the longest
 * text of a cell.
 */
const MAX_BYTES = 12 * MAX_CELL_TEXT;

/** Shortens a text to the maximum length for cells. The file itself can contain longer ones, which are kept. */
const shown = (text: string): string => (text.length > MAX_CELL_TEXT ? text.slice(0, MAX_CELL_TEXT) : text);

function characterData(bytes: XmlBytes, start: number, end: number): string {
  const text = bytes.toString("utf8", start, Math.min(end, start + MAX_BYTES));
  if (!text.includes("<")) return decodeCharRefs(text, { lenient: true });
  return parseRoot(`<t>${bytes.toString("utf8", start, end)}</t>`)?.text ?? "";
}

/** Matches a text without formats. Its end may be missing, since only the beginning is read. */
const PLAIN_TEXT = /^<(?:si|is)><t(?: xml:space="preserve")?>([^<]*)(?:<\/t><\/(?:si|is)>)?$/;

function decodeText(bytes: XmlBytes, start: number, end: number, palette: Palette): CellText {
  const plain = PLAIN_TEXT.exec(bytes.toString("utf8", start, Math.min(end, start + MAX_BYTES)))?.[1];
  if (plain !== undefined) return { value: shown(plainText(decodeCharRefs(plain, { lenient: true }))) };
  const text = textOf(parseRoot(bytes.toString("utf8", start, end)), palette);
  return text.value.length > MAX_CELL_TEXT ? { value: shown(text.value) } : text;
}

function sharedText(index: number, { strings, decoded, palette }: CellContext): CellText | undefined {
  const start = strings.starts[index];
  if (start === undefined) return undefined;
  decoded[index] ??= decodeText(strings.bytes, start, strings.ends[index] ?? start, palette);
  return decoded[index];
}

/**
 * The shared texts without formats, with their indexes. If a text occurs several times, its first index comes last, and
 * so replaces the others.
 */
export function* plainSharedTexts({ bytes, starts, ends }: SharedStrings): Generator<[text: string, place: number]> {
  const { palette } = formatsOf(undefined, undefined);
  for (let place = starts.length - 1; place >= 0; place--) {
    const [start = 0, end = 0] = [starts[place], ends[place]];
    const { value, rich } = decodeText(bytes, start, end, palette);
    // For longer texts, this is only the beginning.
    if (!rich && value.length < MAX_CELL_TEXT) yield [value, place];
  }
}

const DAY_MS = 86_400_000;

/** The serial number of a date, a time or both in ISO form. */
export function serialOfDate(text: string, date1904: boolean): number | undefined {
  const time = /^T?(\d\d:.*?)Z?$/.exec(text)?.[1];
  if (time) return finite(String(Date.parse(`1970-01-01T${time}Z`) / DAY_MS));
  const moment = Date.parse(/T[\d:.]+$/.test(text) ? `${text}Z` : text);
  if (Number.isNaN(moment)) return undefined;
  if (date1904) return (moment - Date.UTC(1904, 0, 1)) / DAY_MS;
  const serial = (moment - Date.UTC(1899, 11, 30)) / DAY_MS;
  // The 1900 system includes a 29 February 1900, which didn't exist.
  return serial >= 1 && serial < 61 ? serial - 1 : serial;
}
