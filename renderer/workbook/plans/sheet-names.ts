import type { WorkbookOperation } from "../../../shared/workbook/index.ts";

/** Operations refer to sheets by their ids, but agents may use the names on the tabs. */

interface NamedSheet {
  readonly id: string;
  readonly name: string;
}

/** The id of a named sheet. An unknown name is returned as it is, and is refused when the sheet is looked up. */
export function sheetIdOf(sheets: readonly NamedSheet[], named: string): string {
  const isNamed = ({ name }: NamedSheet) => name.toLowerCase() === named.trim().toLowerCase();
  return (sheets.find(({ id }) => id === named) ?? sheets.find(isNamed))?.id ?? named;
}

/** Replaces the sheets' ids in an operation. */
export function withSheets<Operation extends WorkbookOperation>(
  op: Operation,
  nameOf: (named: string) => string,
): Operation {
  const names = ["sheetId", "sourceSheetId", "targetSheetId"].flatMap((key) => {
    const named: unknown = Reflect.get(op, key);
    return typeof named === "string" ? [[key, nameOf(named)] as const] : [];
  });
  return { ...op, ...Object.fromEntries(names) };
}

export function withSheetIds<Operation extends WorkbookOperation>(
  op: Operation,
  sheets: readonly NamedSheet[],
): Operation {
  return withSheets(op, (named) => sheetIdOf(sheets, named));
}

/** The sheets including those that the plan adds. These have no id yet, so their names are used as ids. */
export function sheetsDuring<Sheet extends NamedSheet>(
  sheets: readonly Sheet[],
  operations: readonly WorkbookOperation[],
  blank: (name: string) => Sheet,
): Sheet[] {
  const added = operations.flatMap((op) =>
    (op.op === "add_sheet" || op.op === "duplicate_sheet" || op.op === "rename_sheet") && op.name ? [op.name] : [],
  );
  return [...sheets, ...added.filter((name) => sheetIdOf(sheets, name) === name).map(blank)];
}
