/** Pastes plain text from other programs as if it were typed, so that the cells keep their format. */
import {
  CellValueType,
  getNumfmtParseValueFilter,
  type ICellData,
  type IMutationInfo,
  isTextFormat,
  ObjectMatrix,
} from "@univerjs/core";
import { SetRangeValuesMutation, SetRangeValuesUndoMutationFactory } from "@univerjs/sheets";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { inCapitals, signedFormula, soundFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { availableItem, type Disposer, type GridRuntime, gridValue, tableOf, textOnlyBlob } from "../../grid/index.ts";
import { readText } from "../../numbers/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

interface TypedText {
  readonly cell: ICellData;
  /** The number format of the text, if the cell's own format doesn't suit the value. */
  readonly pattern?: string;
}

function typedCell(text: string, format: string, date1904: boolean): TypedText {
  if (isTextFormat(format)) return { cell: { v: text, t: CellValueType.STRING } };
  if (text.startsWith("=") && text.length > 1) return { cell: { f: text } };
  const { value, pattern } = readText(text, format, date1904);
  const signed = typeof value === "string" ? signedFormula(text, () => false) : undefined;
  const f = signed && soundFormula(signed);
  return f ? { cell: { f: inCapitals(f) } } : { cell: gridValue(value), ...(pattern && { pattern }) };
}

/**
 * Returns a function that parses texts as if typed, and remembers the results. `format` is the number format of the
 * cell.
 */
export function typedTexts({
  lazyWorkbookRef,
}: Pick<ViewContext, "lazyWorkbookRef">): (text: string, format: string | undefined) => TypedText {
  const date1904 = lazyWorkbookRef.current?.file.date1904 === true;
  const read = new Map<string, Map<string, TypedText>>();
  return (text, format = "General") => {
    const known = read.get(format) ?? new Map<string, TypedText>();
    read.set(format, known);
    const typed = known.get(text) ?? typedCell(text, format, date1904);
    known.set(text, typed);
    return typed;
  };
}

/**
 * Whether a value must be set explicitly: a number, or a text such as 2026.3.5, which the grid would convert to a date.
 */
export const needsExplicitValue = ({ f, t }: ICellData, text: string): boolean =>
  !f && (t === CellValueType.NUMBER || typeof getNumfmtParseValueFilter(text.trim())?.v === "number");

/** The mutations that write these cells and undo it, to be run along with the grid's own. */
export function cellsWritten(
  { univer }: GridRuntime,
  target: { readonly unitId: string; readonly subUnitId: string },
  cells: ObjectMatrix<ICellData>,
): { readonly redos: IMutationInfo[]; readonly undos: IMutationInfo[] } {
  if (!cells.hasValue()) return { redos: [], undos: [] };
  const params = { ...target, cellValue: cells.getMatrix() };
  const undo = SetRangeValuesUndoMutationFactory(univer.__getInjector(), params);
  return {
    redos: [{ id: SetRangeValuesMutation.id, params }],
    undos: [{ id: SetRangeValuesMutation.id, params: undo }],
  };
}

const AS_TYPED = "paste-as-typed";

/**
 * Installs a way to paste that keeps the formats of cells, which the grid's own clears. Returns the function that
 * pastes in this way.
 */
export function pasteTextsAsTyped(
  runtime: GridRuntime,
  view: ViewContext,
): {
  readonly paste: (lines: readonly (readonly string[])[]) => Promise<boolean>;
  readonly dispose: Disposer;
} {
  const clipboard = runtime.univer.__getInjector().get(ISheetClipboardService);
  let pasted: readonly (readonly string[])[] = [];
  const hook = clipboard.addClipboardHook({
    id: AS_TYPED,
    // This priority replaces the grid's own hooks for cells with formulas, which write the texts unparsed.
    priority: 11,
    specialPasteInfo: { label: "" },
    onPasteCells(_from, { unitId, subUnitId, range: { rows, cols } }) {
      const sheet = worksheetAt(runtime, unitId, subUnitId);
      const width = pasted.reduce((most, line) => Math.max(most, line.length), 1);
      const read = typedTexts(view);
      const cells = new ObjectMatrix<ICellData>();
      for (const [at, row] of rows.entries())
        for (const [across, column] of cols.entries()) {
          const text = pasted[at % pasted.length]?.[across % width] ?? "";
          const { cell, pattern } = read(text, sheet?.getComposedCellStyle(row, column).n?.pattern);
          const content = text === "" ? { v: null } : { v: null, ...cell };
          cells.setValue(row, column, {
            f: null,
            si: null,
            p: null,
            ...content,
            ...(pattern && { s: { n: { pattern } } }),
          });
        }
      return cellsWritten(runtime, { unitId, subUnitId }, cells);
    },
  });
  return {
    dispose: () => hook.dispose(),
    paste(lines) {
      pasted = lines;
      return clipboard.paste(availableItem({ "text/html": textOnlyBlob(tableOf(lines), "text/html") }), AS_TYPED);
    },
  };
}
