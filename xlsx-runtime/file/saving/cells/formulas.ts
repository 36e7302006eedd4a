/** Rewrites the formulas of a sheet's stored cells for all changes of the save. */
import { decodeCharRefs, escapeXmlText, getAttr, patchAttrs } from "../../../../ooxml/index.ts";
import { getOrCreate, maxOf } from "../../../../shared/index.ts";
import { areaAddress, type CellPosition } from "../../../../shared/workbook/index.ts";
import { indexAfter, lacksPrefix, offsetFormula, storedFormula } from "../../../formulas/index.ts";
import type { Draft, DraftSheet } from "../draft/draft.ts";
import { shiftedAddress } from "../references/addresses.ts";
import { newContent } from "./changes.ts";
import { type CellSpan, scanCells } from "./stored-cells.ts";

interface StoredFormula extends CellPosition {
  /** The offset of the formula's element. */
  readonly start: number;
  readonly tag: string;
  readonly text: string;
  readonly cell: CellSpan;
  /** The final place of the cell. Undefined if it is removed. */
  readonly placed: CellPosition | undefined;
  /** The final place of the cell. Undefined if it is removed or overwritten. */
  readonly to: CellPosition | undefined;
}

function readText(written: string): string {
  return /^<!\[CDATA\[(.*)\]\]>$/s.exec(written)?.[1] ?? decodeCharRefs(written, { lenient: true });
}

export function* storedFormulas(sheet: DraftSheet): Generator<StoredFormula> {
  const { bytes, rows } = sheet.xml;
  for (const span of rows) {
    if (!span.hasFormula) continue;
    const row = indexAfter(sheet.shifts, "row", span.row);
    for (const cell of scanCells(bytes, span).cells) {
      if (!cell.formula) continue;
      const { start, tagEnd, end } = cell.formula;
      const column = indexAfter(sheet.shifts, "column", cell.column);
      const placed = row === undefined || column === undefined ? undefined : { row, column };
      yield {
        row: span.row,
        column: cell.column,
        start,
        tag: bytes.toString("utf8", start, tagEnd),
        text: readText(bytes.toString("utf8", tagEnd, end).replace(/<[^<]*$/, "")),
        cell,
        placed,
        to: placed && !newContent(sheet, placed.row, placed.column) ? placed : undefined,
      };
    }
  }
}

export function rewritten(sheet: DraftSheet, text: string, { row, column }: CellPosition): string {
  return sheet.rewrites.reduce((formula, step) => step(formula, { sheet, row, column }), text);
}

/**
 * Whether a formula lacks the prefix that newer functions need in files. In a workbook with macros, such a name may be
 * a function of its own, so it stays.
 */
const needsPrefix = ({ opened }: Draft, text: string) => !opened.file.hasMacros && lacksPrefix(text);

/** Adds the prefixes to a formula, unless the workbook has macros. */
export function withFunctionPrefixes(draft: Draft, text: string): string {
  return needsPrefix(draft, text) ? storedFormula(text) : text;
}

/** Like `withFunctionPrefixes`, for a whole `f` element. */
export function elementWithFunctionPrefixes(draft: Draft, element: string): string {
  if (!needsPrefix(draft, element)) return element;
  return element.replace(/(?<=>).*(?=<\/)/s, (written) => escapeXmlText(storedFormula(readText(written))));
}

/**
 * The new addresses of an array formula or what-if table. The address of a deleted input cell is kept, and marked as
 * deleted.
 */
function movedPlaces(tag: string, { shifts }: DraftSheet): Record<string, string | undefined> {
  const moved = (name: string) => shiftedAddress(getAttr(tag, name), shifts);
  const [r1, r2] = [moved("r1"), moved("r2")];
  const isLost = (name: string, place: string | undefined) => (getAttr(tag, name) && !place ? "1" : undefined);
  return { ref: moved("ref"), r1, r2, del1: isLost("r1", r1), del2: isLost("r2", r2) };
}

/** The rewritten `f` elements, by the offsets of the old ones. */
export function rewrittenFormulas(draft: Draft, sheet: DraftSheet): Map<number, string> {
  const changed = new Map<number, string>();
  const groups = new Map<string, StoredFormula[]>();
  const write = (formula: StoredFormula, text: string, attributes: Record<string, string | null | undefined>) => {
    const tag = patchAttrs(formula.tag, attributes);
    if (tag !== formula.tag || text !== formula.text)
      changed.set(
        formula.start,
        `${tag.replace(/\s*\/?>$/, "")}>${escapeXmlText(withFunctionPrefixes(draft, text))}</${sheet.xml.prefix}f>`,
      );
  };
  for (const formula of storedFormulas(sheet)) {
    const { tag, text, to } = formula;
    if (getAttr(tag, "t") === "shared") getOrCreate(groups, getAttr(tag, "si") ?? "", () => []).push(formula);
    else if (to) {
      write(formula, rewritten(sheet, text, to), tag.includes("ref") ? movedPlaces(tag, sheet) : {});
    }
  }
  for (const members of groups.values()) {
    const master = members.find(({ text }) => text);
    if (!master) continue;
    if (master.to && sheet.rewrites.length === 0) {
      const isChanged = members.some(({ to }) => to && sheet.cells.get(to.row)?.has(to.column));
      if (isChanged) write(master, withFunctionPrefixes(draft, master.text), {});
      continue;
    }
    const placed = members
      .flatMap((formula) => {
        const own =
          formula.text || offsetFormula(master.text, formula.row - master.row, formula.column - master.column);
        return formula.to ? [{ formula, ...formula.to, text: rewritten(sheet, own, formula.to) }] : [];
      })
      .sort((a, b) => a.row - b.row || a.column - b.column);
    const [first] = placed;
    if (!first) continue;
    // The first remaining cell holds the shared formula. Cells to which it no longer applies get their own.
    const sharing = new Set(
      placed.filter(
        ({ row, column, text }) =>
          column >= first.column && text === offsetFormula(first.text, row - first.row, column - first.column),
      ),
    );
    const [endRow, endColumn] = [
      maxOf(
        [...sharing].map(({ row }) => row),
        0,
      ),
      maxOf(
        [...sharing].map(({ column }) => column),
        0,
      ),
    ];
    for (const member of placed) {
      if (member === first)
        write(member.formula, member.text, {
          ref: areaAddress({ startRow: first.row, startColumn: first.column, endRow, endColumn }),
        });
      else if (sharing.has(member)) write(member.formula, "", { ref: null });
      else write(member.formula, member.text, { t: null, si: null, ref: null });
    }
  }
  return changed;
}
