import type { Nullable } from "@univerjs/core";
import {
  BaseReferenceObject,
  type BaseValueObject,
  NullValueObject,
  OperatorNodeFactory,
} from "@univerjs/engine-formula";
import { mendNodes } from "./formula-nodes.ts";

/** What the engine calls the node of an operator. */
const OPERATOR = 3;

function valueOfCell(cell: BaseReferenceObject): BaseValueObject {
  let value: Nullable<BaseValueObject>;
  cell.iterator((found) => {
    value = found;
    return false;
  });
  return value ?? NullValueObject.create();
}

function isOneCell(value: unknown): value is BaseReferenceObject {
  if (!(value instanceof BaseReferenceObject) || !value.isCell()) return false;
  const { startRow, endRow, startColumn, endColumn } = value.getRangeData();
  return startRow === endRow && startColumn === endColumn;
}

/**
 * Gives operators the values of single cells. The engine makes an array of each first, and keeps it for other formulas,
 * which takes longer than the addition.
 */
export function readSingleOperands(): void {
  mendNodes(OperatorNodeFactory, OPERATOR, (node, own) => {
    for (const child of node.getChildren()) {
      const value = child.getValue();
      if (isOneCell(value)) child.setValue(valueOfCell(value));
    }
    own();
  });
}
