import { BaseReferenceObject, ErrorType, ErrorValueObject } from "@univerjs/engine-formula";

const taught = new WeakSet<object>();

/** Whether the reference names a sheet that isn't there. */
export const isLost = (area: BaseReferenceObject): boolean =>
  area.getForcedSheetName() !== "" && !area.getForcedSheetId();

/**
 * The engine finds a sheet only by its very letters, but "sheet1!A1" means Sheet1 as well. And the cells of one that isn't
 * there are a lost reference, not a wrong value.
 */
export function findSheetsByName(): void {
  const { prototype } = BaseReferenceObject;
  if (taught.has(prototype)) return;
  taught.add(prototype);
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
}
