import { BaseReferenceObject, FormulaCurrentConfigService } from "@univerjs/engine-formula";

interface FilteredRows extends Array<number> {
  /** Those of another area, which may lie in a sheet with a filter of its own. */
  inArea?(area: BaseReferenceObject): number[];
}

const taught = new WeakSet<object>();

/** SUBTOTAL looks for each row among those that a filter hides. In a long list it would go through them for seconds. */
export function findFilteredRows(): void {
  const { prototype } = BaseReferenceObject;
  if (taught.has(prototype)) return;
  taught.add(prototype);
  const own = prototype.setFilteredOutRows;
  prototype.setFilteredOutRows = function (rows) {
    if (!Object.hasOwn(rows, "includes")) {
      const members = new Set(rows);
      rows.includes = (row) => members.has(row);
    }
    own.call(this, rows);
  };
  const { prototype: config } = FormulaCurrentConfigService;
  const { getFilteredOutRows } = config;
  config.getFilteredOutRows = function (...asked) {
    const rows: FilteredRows = getFilteredOutRows.apply(this, asked);
    rows.inArea = (area) => {
      const { startRow, endRow } = area.getRangePosition();
      return getFilteredOutRows.call(this, area.getUnitId(), area.getSheetId(), startRow, endRow);
    };
    return rows;
  };
}

/** The engine asks for those of one sheet, and gives them to all that it has for a single area. */
export function setFilteredRows(areas: readonly BaseReferenceObject[], rows: FilteredRows): void {
  for (const area of areas) area.setFilteredOutRows(rows.inArea?.(area) ?? rows);
}
