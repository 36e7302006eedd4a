/** Moves the looks of highlighted cells together with their texts if an edit has sorted the rows of a table. */
import type { TableElement } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import { type ChangedTable, sortedRows, type TablePage } from "./changed-tables.ts";
import { targetOf } from "./fitting-texts.ts";

const FIELDS = ["shadingColor", "textColor", "bold"] as const;
const OPAQUE = /^#[\dA-F]{6}$/i;
type Look = Readonly<Record<(typeof FIELDS)[number], string | boolean>>;

/** The ops that give cells the looks of their texts. Cells whose look the edit has changed keep it. */
export function sortedLookOps(changed: ChangedTable, { index }: TablePage): OpRecord[] {
  const sources = sortedRows(changed);
  if (!sources?.some((source, row) => source !== row)) return [];
  const [old, now] = [looksOf(changed.before), looksOf(changed.table)];
  const usualIn = (row: number) => usualLook(old[row] ?? [], old.flat());
  return sources.flatMap((source, row) => {
    const [left, usual] = [usualIn(source), usualIn(row)];
    if (source === row || !left || !usual) return [];
    return (now[row] ?? []).flatMap((present, col) => {
      const [moved, previous] = [old[source]?.[col], old[row]?.[col]];
      if (!moved || !previous || !present || FIELDS.some((field) => present[field] !== previous[field])) return [];
      // A look that all cells of the row have, such as that of a band, belongs to the place.
      const wanted = (field: keyof Look) => (moved[field] === left[field] ? usual[field] : moved[field]);
      const edit = Object.fromEntries(
        FIELDS.filter((field) => wanted(field) !== present[field]).map((field) => [field, wanted(field)]),
      );
      if (Object.keys(edit).length === 0) return [];
      const target = targetOf({ element: changed.table }, index);
      return { op: "setTableStyle", target, edit: { ...edit, cells: [{ row, col }] }, themed: true };
    });
  });
}

function looksOf({ rows }: TableElement): (Look | undefined)[][] {
  return rows.map((cells) =>
    cells.map(({ fill, text }) => {
      const run = text?.paragraphs[0]?.runs[0];
      const textColor = run?.color ?? "";
      const shadingColor = fill?.type === "solid" ? fill.color : fill?.type;
      // Ops can't write gradients, pictures or transparent colours.
      if (!OPAQUE.test(textColor) || (shadingColor && !OPAQUE.test(shadingColor))) return undefined;
      return { shadingColor: shadingColor ?? "none", textColor, bold: run?.bold ?? false };
    }),
  );
}

/** The look of most cells in a row, field by field. Among equally frequent ones, that of most cells in the table. */
function usualLook(cells: readonly (Look | undefined)[], table: readonly (Look | undefined)[]): Look | undefined {
  const usual = (field: keyof Look) => {
    const countIn = (looks: typeof cells, value: unknown) => looks.filter((look) => look?.[field] === value).length;
    const found = new Set(cells.flatMap((look) => look?.[field] ?? []));
    const byCount = (a: unknown, b: unknown) =>
      countIn(cells, b) - countIn(cells, a) || countIn(table, b) - countIn(table, a);
    return [...found].toSorted(byCount)[0];
  };
  const [shadingColor, textColor, bold] = [usual("shadingColor"), usual("textColor"), usual("bold")];
  return shadingColor === undefined || textColor === undefined || bold === undefined
    ? undefined
    : { shadingColor, textColor, bold };
}
