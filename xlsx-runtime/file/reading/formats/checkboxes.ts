/**
 * Finds cells with a checkbox, which is a property of their format. The format refers to an entry in a separate part,
 * which leads to the type of the control. Programs that don't support this show TRUE or FALSE.
 */
import type { XmlElement } from "../../../../ooxml/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { type CellArea, type DataValidation, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { type SheetXml, TagCursor, type WorkbookParts } from "../../package/index.ts";
import { extensionsOf, itemsOf } from "../attributes.ts";

/** The relationship type of the part. */
export const COMPLEMENTS_PART = "FeaturePropertyBag";
/** The largest number of areas in a rule. */
const MAX_AREAS = 100;

/** The indexes of the entries that are checkboxes. */
export function checkboxComplements(root: XmlElement | undefined): number[] {
  const bags = root?.all("bag") ?? [];
  const next = (bag: XmlElement | undefined, key: string) =>
    bags[Number(bag?.all("bagId").find((id) => id.attr("k") === key)?.text)];
  const complements =
    bags
      .find((bag) => bag.attr("type") === "XFComplements")
      ?.child("a")
      ?.all("bagId") ?? [];
  return complements.flatMap(({ text }, at) =>
    next(next(bags[Number(text)], "XFControls"), "CellControl")?.attr("type") === "Checkbox" ? [at] : [],
  );
}

export const isCheckbox = (format: XmlElement | undefined, complements: readonly number[]): boolean =>
  extensionsOf(format, "xfComplement").some((complement) => complements.includes(complement.int("i") ?? -1));

/** The indexes of the formats with a checkbox. */
export function checkboxFormats(parts: WorkbookParts, bookPath: string, styles: XmlElement | undefined): Set<number> {
  const complements = checkboxComplements(parts.root(parts.linked(bookPath, COMPLEMENTS_PART)[0]));
  return new Set(itemsOf(styles, "cellXfs").flatMap((format, at) => (isCheckbox(format, complements) ? [at] : [])));
}

/** Every cell of the file with the index of its format. */
export function* formattedCells({ bytes, rows }: SheetXml): Generator<{ row: number; column: number; style: number }> {
  for (const { row, start, end } of rows) {
    const tag = new TagCursor(bytes, start, end);
    let column = -1;
    while (tag.next()) {
      if (tag.closing || !tag.is("c")) continue;
      const stated = tag.column();
      column = stated < 0 ? column + 1 : stated;
      yield { row, column, style: Math.max(0, tag.count("s")) };
    }
  }
}

type Span = { first: number; last: number };

function addRow(spans: Span[], row: number): void {
  const latest = spans.at(-1);
  if (latest && latest.last === row - 1) latest.last = row;
  else spans.push({ first: row, last: row });
}

function between(spans: readonly Span[]): Span[] {
  const starts = [0, ...spans.map(({ last }) => last + 1)];
  const ends = [...spans.map(({ first }) => first - 1), FORMULA_MAX_ROW];
  return starts.map((first, at) => ({ first, last: ends[at] ?? first })).filter(({ first, last }) => first <= last);
}

/** The check boxes as validation rules, which is how the view represents them. */
export function readCheckboxes(xml: SheetXml, sheet: XmlElement, formats: ReadonlySet<number>): DataValidation[] {
  if (formats.size === 0) return [];
  const boxes = new Map<number, Span[]>();
  const others = new Map<number, Span[]>();
  for (const span of itemsOf(sheet, "cols"))
    if (formats.has(span.int("style") ?? 0))
      for (let column = span.int("min") ?? 1; column <= (span.int("max") ?? 0); column++) others.set(column - 1, []);
  for (const { row, column, style } of formattedCells(xml)) {
    const ofColumn = others.get(column);
    if (!ofColumn && formats.has(style))
      addRow(
        getOrCreate(boxes, column, () => []),
        row,
      );
    else if (ofColumn && !formats.has(style)) addRow(ofColumn, row);
  }
  for (const [column, spans] of others) boxes.set(column, between(spans));

  const areas: CellArea[] = [];
  let beside = new Map<string, CellArea>();
  for (const [column, spans] of [...boxes].sort(([a], [b]) => a - b)) {
    const now = new Map<string, CellArea>();
    for (const { first, last } of spans) {
      const wider = beside.get(`${first}:${last}`);
      const area =
        wider?.endColumn === column - 1
          ? wider
          : { startRow: first, endRow: last, startColumn: column, endColumn: column };
      if (area === wider) area.endColumn = column;
      else areas.push(area);
      now.set(`${first}:${last}`, area);
    }
    beside = now;
  }
  return Array.from({ length: Math.ceil(areas.length / MAX_AREAS) }, (_, at) => ({
    ranges: areas.slice(at * MAX_AREAS, (at + 1) * MAX_AREAS),
    ruleType: "checkbox",
    formulas: [],
    allowBlank: true,
    suppressDropdown: false,
    showInputMessage: false,
    showErrorMessage: false,
  }));
}
