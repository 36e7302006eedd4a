/** Plain text from elsewhere comes into cells as if it was typed there: they keep their format. */
import {
  CellValueType,
  getNumfmtParseValueFilter,
  type ICellData,
  ObjectMatrix,
  willLoseNumericPrecision,
} from "@univerjs/core";
import { SetRangeValuesMutation, SetRangeValuesUndoMutationFactory } from "@univerjs/sheets";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, gridValue, itemAtHand, tableOf, textAtHand } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

interface TypedText {
  readonly cell: ICellData;
  /** The number format in which it was written, for a cell that has none of its own. */
  readonly pattern?: string;
}

function readText(text: string): TypedText {
  if (text.startsWith("=") && text.length > 1) return { cell: { f: text } };
  const number = /\d/.test(text) ? getNumfmtParseValueFilter(text.trim()) : null;
  if (typeof number?.v !== "number") return { cell: gridValue(text) };
  if (!number.z && willLoseNumericPrecision(text.trim())) return { cell: { v: text, t: CellValueType.FORCE_STRING } };
  return { cell: { v: number.v, t: CellValueType.NUMBER }, ...(number.z && { pattern: String(number.z) }) };
}

/** For many texts, of which many are the same. `format` is the number format of the cell. */
export function typedTexts(): (text: string, format: string | undefined) => TypedText {
  const read = new Map<string, TypedText>();
  return (text, format) => {
    if (format === "@") return { cell: { v: text, t: CellValueType.STRING } };
    const known = read.get(text) ?? readText(text);
    read.set(text, known);
    return !format || format === "General" ? known : { cell: known.cell };
  };
}

const AS_TYPED = "paste-as-typed";

/** The grid's own way would give each cell the format of a plain one. Gives the function that pastes so. */
export function pasteTextsAsTyped(runtime: GridRuntime): {
  readonly paste: (lines: readonly (readonly string[])[], text: string) => Promise<boolean>;
  readonly dispose: Disposer;
} {
  const injector = runtime.univer.__getInjector();
  const clipboard = injector.get(ISheetClipboardService);
  let pasted: readonly (readonly string[])[] = [];
  const hook = clipboard.addClipboardHook({
    id: AS_TYPED,
    specialPasteInfo: { label: "" },
    onPasteCells(_from, { unitId, subUnitId, range: { rows, cols } }) {
      const sheet = worksheetAt(runtime, unitId, subUnitId);
      const width = pasted.reduce((most, line) => Math.max(most, line.length), 1);
      const read = typedTexts();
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
      const params = { unitId, subUnitId, cellValue: cells.getMatrix() };
      const undo = SetRangeValuesUndoMutationFactory(injector, params);
      return {
        redos: [{ id: SetRangeValuesMutation.id, params }],
        undos: [{ id: SetRangeValuesMutation.id, params: undo }],
      };
    },
  });
  return {
    dispose: () => hook.dispose(),
    paste(lines, text) {
      pasted = lines;
      return clipboard.paste(itemAtHand({ "text/html": textAtHand(tableOf(text) ?? "", "text/html") }), AS_TYPED);
    },
  };
}
