/** Corrects pasted formulas that would read the wrong cells. */
import { type ICellData, type Nullable, ObjectMatrix, type Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { IDiscreteRange } from "@univerjs/sheets";
import { ISheetClipboardService, PREDEFINED_HOOK_NAME_PASTE } from "@univerjs/sheets-ui";
import { readsThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import { formulasOfCopies } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, hasContent } from "../../grid/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { isCut, isPastedAsValues, wholeArea } from "./copied-area.ts";
import { copiedResults } from "./copied-results.ts";
import { cellsWritten } from "./typed-texts.ts";

const { DEFAULT_PASTE, SPECIAL_PASTE_BESIDES_BORDER, SPECIAL_PASTE_FORMULA, SPECIAL_PASTE_VALUE } =
  PREDEFINED_HOOK_NAME_PASTE;

export const WITH_FORMULAS: readonly string[] = [DEFAULT_PASTE, SPECIAL_PASTE_BESIDES_BORDER, SPECIAL_PASTE_FORMULA];

type Place = readonly [row: number, column: number];

/** Returns the content of a pasted cell. Undefined if the grid pastes it correctly. */
type Content = (cell: Nullable<ICellData>, from: Place, to: Place) => Nullable<ICellData>;

export function pasteFormulas(runtime: GridRuntime, { lazyWorkbookRef }: ViewContext): Disposer {
  const injector = runtime.univer.__getInjector();
  const formulas = injector.get(FormulaDataModel);

  const asValue = ({ v = null, t = null }: ICellData): ICellData => ({ v, t, p: null, f: null, si: null });

  /** Corrects formulas with references to their own table row, which would read another row after the paste. */
  function withOwnRecords(source: Worksheet, copied: IDiscreteRange, target: Worksheet, areCut: boolean): Content {
    const place = { sheetName: source.getName(), area: wholeArea(copied) };
    const pasted = formulasOfCopies(lazyWorkbookRef.current ?? undefined, place, target.getName(), { isCut: areCut });
    return (cell, from, to) => {
      if (!cell?.f && !cell?.si) return undefined;
      const formula = cell.f || formulas.getFormulaStringByCell(...from, source.getSheetId(), source.getUnitId()) || "";
      if (!readsThisRow(formula)) return undefined;
      const f = pasted(formula, from, to);
      const content = f === undefined ? { v: cell.v ?? null, t: cell.t ?? null, f: null } : { v: null, f };
      return { ...content, si: null, p: null };
    };
  }

  const hook = injector.get(ISheetClipboardService).addClipboardHook({
    id: "quorvel-pasted-formulas",
    // This priority runs it after the grid has written its own formulas.
    priority: 11,
    onPasteCells(from, { unitId, subUnitId, range }, cells, payload) {
      const { pasteType } = payload;
      const written = new ObjectMatrix<ICellData>();
      const source = from && worksheetAt(runtime, from.unitId, from.subUnitId);
      const target = worksheetAt(runtime, unitId, subUnitId);
      const hasFormulas = WITH_FORMULAS.includes(pasteType);
      if (from && source && target && (hasFormulas || pasteType === SPECIAL_PASTE_VALUE)) {
        const { rows, cols } = from.range;
        const areCut = isCut(payload);
        const formulaOf: Content =
          !areCut && isPastedAsValues(from.range, pasteType)
            ? (cell) => (cell?.f || cell?.si ? asValue(cell) : undefined)
            : withOwnRecords(source, from.range, target, areCut);
        const placeOf = (down: number, across: number): Place => [
          rows[down % rows.length] ?? 0,
          cols[across % cols.length] ?? 0,
        ];
        if (hasFormulas)
          cells.forValue((down, across, cell: Nullable<ICellData>) => {
            const [row, column] = [range.rows[down], range.cols[across]];
            if (row === undefined || column === undefined) return;
            const content = formulaOf(cell, placeOf(down, across), [row, column]);
            if (content) written.setValue(row, column, content);
          });
        // Cells with spilled results are empty to the grid, so their values are copied here.
        const resultAt = areCut ? undefined : copiedResults(injector, source, from.range, pasteType);
        if (resultAt)
          for (const [down, row] of range.rows.entries())
            for (const [across, column] of range.cols.entries()) {
              const result = hasContent(cells.getValue(down, across)) ? undefined : resultAt(...placeOf(down, across));
              if (result) written.setValue(row, column, asValue(result));
            }
      }
      return cellsWritten(runtime, { unitId, subUnitId }, written);
    },
  });
  return () => hook.dispose();
}
