/**
 * Gives operators and functions the values of single cells. The engine makes an array of each first, and keeps it for
 * other formulas, which takes longer than the addition.
 */
import type { Nullable } from "@univerjs/core";
import {
  ALL_IMPLEMENTED_FUNCTIONS_SET,
  BaseReferenceObject,
  type BaseValueObject,
  FunctionNodeFactory,
  NullValueObject,
  OperatorNodeFactory,
} from "@univerjs/engine-formula";
import { RANGES_OF } from "../formulas/index.ts";
import { changeNodes, type FormulaNode, FUNCTION, OPERATOR } from "./formula-nodes.ts";

function valueOfCell(cell: BaseReferenceObject): Nullable<BaseValueObject> {
  let value: Nullable<BaseValueObject>;
  cell.iterator((found) => {
    value = found;
    return false;
  });
  return value;
}

function isOneCell(value: unknown): value is BaseReferenceObject {
  if (!(value instanceof BaseReferenceObject) || !value.isCell()) return false;
  const { startRow, endRow, startColumn, endColumn } = value.getRangeData();
  return startRow === endRow && startColumn === endColumn;
}

function readOperands(node: FormulaNode, own: () => void): void {
  for (const child of node.getChildren()) {
    const value = child.getValue();
    if (isOneCell(value)) child.setValue(valueOfCell(value) ?? NullValueObject.create());
  }
  own();
}

const IMPLEMENTED: ReadonlySet<unknown> = ALL_IMPLEMENTED_FUNCTIONS_SET;

/** Only for arguments that functions take as single values. Some functions tell an empty cell from a missing argument. */
function readArguments(node: FormulaNode, own: () => void): void {
  const name = node.getToken();
  if (IMPLEMENTED.has(name)) {
    const isRange = RANGES_OF.get(name);
    for (const [place, child] of node.getChildren().entries()) {
      const value = child.getValue();
      if (isRange?.(place) || !isOneCell(value)) continue;
      const single = valueOfCell(value);
      if (single) child.setValue(single);
    }
  }
  own();
}

export function readSingleOperands(): void {
  changeNodes(OperatorNodeFactory, OPERATOR, readOperands);
  changeNodes(FunctionNodeFactory, FUNCTION, readArguments);
}
