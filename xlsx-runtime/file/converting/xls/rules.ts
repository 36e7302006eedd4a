/** Reads validations, filters and conditional formats. */
import { compact } from "../../../../shared/index.ts";
import { areaAddress, type CellArea, parseArea, parseCell } from "../../../../shared/workbook/index.ts";
import type { ConditionalRule, DataValidation, FilterColumn, Worksheet } from "../../../book/index.ts";
import { readDifferentialFormat } from "./different-looks.ts";
import { type FormulaBase, formulaText } from "./formulas.ts";
import type { SheetReader } from "./layout.ts";
import { readNewerRule } from "./newer-rules.ts";
import { BIFF, Fields } from "./records.ts";

const VALIDATIONS = ["none", "whole", "decimal", "list", "date", "time", "textLength", "custom"];
const COMPARISONS = [
  "between",
  "notBetween",
  "equal",
  "notEqual",
  "greaterThan",
  "lessThan",
  "greaterThanOrEqual",
  "lessThanOrEqual",
];
const ERROR_STYLES = [undefined, "warning", "information"];
/** The character that separates the items of a list within a formula. Alone, it stands for an empty text. */
const NUL = "\0";

function readAreas(record: Fields): { sqref: string; base: FormulaBase } {
  const areas: CellArea[] = [];
  for (let count = record.u16(); count > 0; count--) {
    const [startRow, endRow, startColumn, endColumn] = [record.u16(), record.u16(), record.u16(), record.u16()];
    areas.push({ startRow, endRow, startColumn, endColumn });
  }
  const { startRow: row = 0, startColumn: column = 0 } = areas[0] ?? {};
  return { sqref: areas.map(areaAddress).join(" "), base: { row, column } };
}

const readValidation: SheetReader = (record, sheet, globals) => {
  const flags = record.u32();
  const [promptTitle, errorTitle, prompt, error] = [record.text(), record.text(), record.text(), record.text()].map(
    (text) => text.replaceAll(NUL, "") || undefined,
  );
  const readTokens = () => {
    const size = record.u16();
    return record.skip(2).take(size);
  };
  const tokens = [readTokens(), readTokens()];
  const { sqref, base } = readAreas(record);
  const [formula1, formula2] = tokens.map((bytes) =>
    bytes.length > 0 ? formulaText(bytes, globals, base) : undefined,
  );
  const type = VALIDATIONS[flags & 0x0f] ?? "none";
  const items = type === "list" && /^".*"$/s.test(formula1 ?? "") ? formula1?.slice(1, -1) : undefined;
  const isCompared = type !== "list" && type !== "custom" && type !== "none";
  const validation: DataValidation = compact({
    type,
    operator: isCompared ? COMPARISONS[(flags >>> 20) & 0x0f] : undefined,
    ...(items === undefined
      ? { formula1, formula2: isCompared ? formula2 : undefined }
      : { list: items.replaceAll('""', '"').split(/[\0,]/) }),
    allowBlank: (flags & 0x0100) !== 0,
    showDropDown: flags & 0x0200 ? false : undefined,
    showInputMessage: (flags & 0x4_0000) !== 0 || undefined,
    showErrorAlert: (flags & 0x8_0000) !== 0 || undefined,
    errorStyle: ERROR_STYLES[(flags >>> 4) & 0x07],
    promptTitle,
    errorTitle,
    prompt,
    error,
  });
  // If a formula can't be read, the rule is left out, because it might refuse valid input.
  if (sqref && (type === "none" || formula1 !== undefined)) sheet.addDataValidation(sqref, validation);
};

const startFilter: SheetReader = (_record, sheet, { definedNames }) => {
  const name = definedNames.find((one) => one.name === "_xlnm._FilterDatabase" && one.scope === sheet.name);
  const area = parseArea(name?.ref.replace(/^.*!/, ""));
  if (area) sheet.autoFilter = { ref: areaAddress(area) };
};

const SIGNS = [undefined, "lessThan", "equal", "lessThanOrEqual", "greaterThan", "notEqual", "greaterThanOrEqual"];

interface Condition {
  readonly operator?: string;
  readonly val?: string | number;
  readonly isBlank?: boolean;
  /** The length of the text that follows. */
  readonly letters?: number;
}

function smallNumber(bits: number): number {
  const bytes = new DataView(new ArrayBuffer(8));
  bytes.setInt32(4, bits & ~3, true);
  const value = bits & 2 ? bits >> 2 : bytes.getFloat64(0, true);
  return bits & 1 ? value / 100 : value;
}

function readCondition(record: Fields): Condition | undefined {
  const [kind, sign] = [record.u8(), record.u8()];
  const value = new Fields(record.take(8));
  const operator = SIGNS[sign];
  switch (kind) {
    case 0x02:
      return compact({ operator, val: smallNumber(value.i32()) });
    case 0x04:
      return compact({ operator, val: value.f64() });
    case 0x06:
      return compact({ operator, letters: value.skip(4).u8() });
    case 0x08:
      return compact({ operator, val: value.u8() ? "TRUE" : "FALSE" });
    case 0x0c:
      return { isBlank: true };
    case 0x0e:
      return { operator: "notEqual", val: " " };
    default:
      return undefined;
  }
}

const readFilter: SheetReader = (record, sheet) => {
  const column = record.u16() + 1;
  const flags = record.u16();
  const found = [readCondition(record), readCondition(record)].flatMap((one) => one ?? []);
  const conditions = found.map(({ letters, ...one }) => (letters ? { ...one, val: record.letters(letters) } : one));
  const isAny = (flags & 0x03) === 1 || conditions.length === 1;
  let filter: FilterColumn;
  if (flags & 0x10)
    filter = { column, type: "top10", top: (flags & 0x20) !== 0, percent: (flags & 0x40) !== 0, val: flags >>> 7 };
  else if (isAny && conditions.every(({ operator, isBlank }) => isBlank || operator === "equal")) {
    const items = conditions.flatMap(({ val }) => (val === undefined ? [] : String(val)));
    filter = { column, type: "value", items, blank: conditions.some(({ isBlank }) => isBlank) };
  } else filter = { column, type: "custom", and: !isAny, conditions };
  sheet._filterColumns = [...sheet._filterColumns, filter];
};

/** The comparisons in the order of their numbers in the file. */
const RULE_SIGNS = [undefined, ...COMPARISONS];

const startConditionalFormat: SheetReader = (record, sheet) => {
  const { sqref } = readAreas(record.skip(12));
  sheet.conditionalFormats.push({ ref: sqref, rules: [] });
};

function addRule(sheet: Worksheet, rule: ConditionalRule | undefined): void {
  const format = sheet.conditionalFormats.pop();
  if (format) sheet.conditionalFormats.push(rule ? { ...format, rules: [...format.rules, rule] } : format);
}

const baseOf = ({ conditionalFormats }: Worksheet): FormulaBase | undefined =>
  parseCell(conditionalFormats.at(-1)?.ref.split(" ")[0]);

const readConditionalRule: SheetReader = (record, sheet, globals) => {
  const [kind, sign, size1, size2] = [record.u8(), record.u8(), record.u16(), record.u16()];
  const style = readDifferentialFormat(record, globals.colors);
  const base = baseOf(sheet);
  const formulas = [size1, size2]
    .filter((size) => size > 0)
    .map((size) => formulaText(record.take(size), globals, base));
  const known = formulas.flatMap((formula) => formula ?? []);
  if (known.length < formulas.length || known.length === 0) return;
  const rule = compact({
    type: kind === 1 ? "cellIs" : "expression",
    operator: kind === 1 ? RULE_SIGNS[sign] : undefined,
    formulas: known,
    style,
    // In the older format, the first rule that applies is the only one.
    stopIfTrue: true,
  });
  addRule(sheet, rule);
};

export const RULE_READERS: ReadonlyMap<number, SheetReader> = new Map<number, SheetReader>([
  [BIFF.validation, readValidation],
  [BIFF.autoFilterInfo, startFilter],
  [BIFF.autoFilter, readFilter],
  [BIFF.conditionalFormat, startConditionalFormat],
  [BIFF.conditionalRule, readConditionalRule],
  // Newer records have an additional header.
  [BIFF.newerConditionalFormat, (record, sheet, globals) => startConditionalFormat(record.skip(12), sheet, globals)],
  [
    BIFF.newerConditionalRule,
    (record, sheet, globals) => addRule(sheet, readNewerRule(record.skip(12), globals, baseOf(sheet))),
  ],
]);
