import { xmlTag } from "../../../../ooxml/index.ts";
import { maxOf, minOf, wholeNumbers } from "../../../../shared/index.ts";
import { type CellArea, isSameArea, type WorkbookPivotAdd } from "../../../../shared/workbook/index.ts";
import { finalText, finalValue } from "../cells/changes.ts";
import { type Draft, worksheetOf } from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import { listTag, on, storedText } from "../draft/markup.ts";
import { addressesOf } from "../references/addresses.ts";
import { tablesOf } from "../sheets/tables.ts";
import { axesOf, calculatedOf, membersOf } from "./layout.ts";

const DAY_MS = 86_400_000;

function groupedFieldXml(
  draft: Draft,
  pivot: WorkbookPivotAdd,
  grouping: NonNullable<WorkbookPivotAdd["groupings"]>[number],
  labels: string[],
): string {
  const [sheet, { startRow, endRow, startColumn, endColumn }] = [
    worksheetOf(draft, pivot.sourceSheetId),
    pivot.sourceArea,
  ];
  const name = pivot.fieldNames[grouping.fieldIndex];
  const columns = wholeNumbers(startColumn, endColumn);
  // Columns may have been inserted before it, so it is found by name.
  const column =
    columns.find((at) => finalText(draft, sheet, startRow, at).trim() === name) ?? startColumn + grouping.fieldIndex;
  const numbers: number[] = [];
  for (let row = startRow + 1; row <= endRow; row++) {
    const value = finalValue(draft, sheet, row, column);
    if (typeof value === "number") numbers.push(value);
  }
  if (numbers.length === 0) refuse(`The field "${name}" has no numbers or dates to group.`);
  const [min, max] = [minOf(numbers, Infinity), maxOf(numbers, -Infinity)];
  const date = (serial: number) =>
    new Date((draft.opened.file.date1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30)) + serial * DAY_MS)
      .toISOString()
      .slice(0, 19);
  const [contents, range] =
    grouping.kind === "date"
      ? [
          { containsNonDate: 0, containsDate: 1, minDate: date(min), maxDate: date(max + 1) },
          { groupBy: `${grouping.dateUnit}s`, startDate: date(min), endDate: date(max + 1) },
        ]
      : [
          { containsNumber: 1, minValue: min, maxValue: max },
          {
            autoStart: 0,
            startNum: grouping.rangeStart ?? Math.floor(min / grouping.rangeStep) * grouping.rangeStep,
            endNum: max,
            groupInterval: grouping.rangeStep,
          },
        ];
  return (
    xmlTag("sharedItems", { containsSemiMixedTypes: 0, containsString: 0, ...contents }) +
    xmlTag("fieldGroup", { base: grouping.fieldIndex }, xmlTag("rangePr", range) + listTag("groupItems", labels))
  );
}

/** The XML of a member. An empty one is written as missing, for which each program has its own label. */
const memberXml = (label: string) => (label === "" ? "<m/>" : xmlTag("s", { v: storedText(label) }));

function sharedItemsXml(labels: readonly string[]): string {
  const counted = labels.length > 0 && { containsBlank: on(labels.includes("")), count: labels.length };
  return xmlTag("sharedItems", { ...counted }, labels.map(memberXml).join(""));
}

/**
 * The XML for the source and fields of a cache. It has no records, since programs build these when they open the file.
 */
export function cacheContentXml(draft: Draft, pivot: WorkbookPivotAdd): string {
  const axes = axesOf(pivot);
  const fields = pivot.fieldNames.map((name, field) => {
    const labels = membersOf(axes, field)?.items ?? [];
    const grouping = pivot.groupings?.find(({ fieldIndex }) => fieldIndex === field);
    return xmlTag(
      "cacheField",
      { name: storedText(name), numFmtId: 0 },
      grouping ? groupedFieldXml(draft, pivot, grouping, labels.map(memberXml)) : sharedItemsXml(labels),
    );
  });
  const calculated = calculatedOf(pivot).map(({ calcName, formula }, at) =>
    xmlTag("cacheField", {
      name: calcName ?? `Field${at + 1}`,
      numFmtId: 0,
      formula: formula?.replace(/^=/, ""),
      databaseField: 0,
    }),
  );
  const source = sourceXml(draft, { sheetId: pivot.sourceSheetId, area: pivot.sourceArea });
  return `<cacheSource type="worksheet">${source}</cacheSource>${listTag("cacheFields", [...fields, ...calculated])}`;
}

export function sourceXml(draft: Draft, source: { readonly sheetId: string; readonly area: CellArea }): string {
  const sheet = worksheetOf(draft, source.sheetId);
  const table = tablesOf(draft, sheet).find(
    ({ root, area }) =>
      root.int("headerRowCount") !== 0 &&
      isSameArea({ ...area, endRow: area.endRow - (root.int("totalsRowCount") ?? 0) }, source.area),
  );
  // If the source is a table, it is referred to by name, so that it also follows the table in other programs.
  return xmlTag(
    "worksheetSource",
    table ? { name: storedText(table.name) } : { ref: addressesOf([source.area]), sheet: sheet.name },
  );
}
