/**
 * The engine takes a cell that is set without a formula for one that has lost it, also where only its format was set: by
 * a plan, or by an undo. So it is told of contents alone.
 */
import { type ICellData, type IObjectMatrixPrimitiveType, type Nullable, ObjectMatrix } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

type Cells = IObjectMatrixPrimitiveType<Nullable<ICellData>>;

function contentsIn(cells: Cells): Cells {
  const contents = new ObjectMatrix<Nullable<ICellData>>();
  new ObjectMatrix(cells).forValue((row, column, cell) => {
    if (Object.keys(cell ?? {}).join() !== "s") contents.setValue(row, column, cell);
  });
  return contents.getMatrix();
}

export function installFormatChanges({ univer }: GridRuntime): Disposer {
  const formulas = univer.__getInjector().get(FormulaDataModel);
  const disposers = [
    wrapMethod(formulas, "updateFormulaData", (own) => (unit, sheet, cells) => own(unit, sheet, contentsIn(cells))),
    wrapMethod(
      formulas,
      "updateArrayFormulaRange",
      (own) => (unit, sheet, cells) => own(unit, sheet, contentsIn(cells)),
    ),
    wrapMethod(
      formulas,
      "updateArrayFormulaCellData",
      (own) => (unit, sheet, cells) => own(unit, sheet, contentsIn(cells)),
    ),
    wrapMethod(
      formulas,
      "updateImageFormulaData",
      (own) => (unit, sheet, cells) => own(unit, sheet, contentsIn(cells)),
    ),
  ];
  return inReverse(disposers);
}
