import { BaseReferenceObject, ErrorType, ErrorValueObject, FunctionNodeFactory } from "@univerjs/engine-formula";
import { changeNodes, type FormulaNode, FUNCTION } from "./formula-nodes.ts";

const patched = new WeakSet<object>();

/** Whether a reference names a sheet that doesn't exist. */
export const isLost = (area: BaseReferenceObject): boolean =>
  area.getForcedSheetName() !== "" && !area.getForcedSheetId();

/** A total of what INDIRECT finds on a missing sheet would be 0. */
function refuseLost(node: FormulaNode, own: () => void): void {
  own();
  const found = node.isAddress() ? node.getValue() : undefined;
  if (found instanceof BaseReferenceObject && !found.isMultiArea() && isLost(found))
    node.setValue(ErrorValueObject.create(ErrorType.REF));
}

/**
 * Finds sheets regardless of case: "sheet1!A1" also means Sheet1. References to a missing sheet give #REF!, where the
 * engine would return #VALUE!.
 */
export function findSheetsByName(): void {
  const { prototype } = BaseReferenceObject;
  if (patched.has(prototype)) return;
  patched.add(prototype);
  const own = prototype.setForcedSheetId;
  prototype.setForcedSheetId = function (sheets) {
    own.call(this, sheets);
    const name = this.getForcedSheetName();
    if (!name || this.getForcedSheetId()) return;
    const [, id] =
      Object.entries(sheets[this.getUnitId()] ?? {}).find(([one]) => one.toLowerCase() === name.toLowerCase()) ?? [];
    if (id) this.setForcedSheetIdDirect(id);
  };
  const { iterator, getFirstCell } = prototype;
  prototype.iterator = function (visit) {
    const { startRow, startColumn } = this.getRangePosition();
    if (isLost(this)) visit(ErrorValueObject.create(ErrorType.REF), startRow, startColumn);
    else iterator.call(this, visit);
  };
  prototype.getFirstCell = function () {
    return isLost(this) ? ErrorValueObject.create(ErrorType.REF) : getFirstCell.call(this);
  };
  changeNodes(FunctionNodeFactory, FUNCTION, refuseLost);
}
