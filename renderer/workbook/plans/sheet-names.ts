import type { WorkbookOperation } from "../../../shared/workbook/index.ts";

/** Agents may name a sheet as its tab does, where operations name it by its id. */

interface NamedSheet {
  readonly id: string;
  readonly name: string;
}

/** What names no sheet stays as it is, to be refused by whoever looks for it. */
export function sheetIdOf(sheets: readonly NamedSheet[], named: string): string {
  const isNamed = ({ name }: NamedSheet) => name.toLowerCase() === named.trim().toLowerCase();
  return (sheets.find(({ id }) => id === named) ?? sheets.find(isNamed))?.id ?? named;
}

export function withSheetIds<Operation extends WorkbookOperation>(
  op: Operation,
  sheets: readonly NamedSheet[],
): Operation {
  const ids = ["sheetId", "sourceSheetId", "targetSheetId"].flatMap((key) => {
    const named: unknown = Reflect.get(op, key);
    return typeof named === "string" ? [[key, sheetIdOf(sheets, named)] as const] : [];
  });
  return { ...op, ...Object.fromEntries(ids) };
}

/** With the sheets that the plan adds itself, which have no id yet and go by their names. */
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
