/** Lets formulas read cells of other workbooks, from the values that the file has stored. */
import { CellValueType, type ICellData, ObjectMatrix } from "@univerjs/core";
import {
  BaseReferenceObject,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
  Interpreter,
  type IUnitData,
  type IUnitSheetNameMap,
} from "@univerjs/engine-formula";
import {
  areaHolds,
  type CellArea,
  type CellScalar,
  cellCountOf,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type LinkedSheet,
  type WorkbookFile,
} from "../../shared/workbook/index.ts";

type LinkedWorkbooks = NonNullable<WorkbookFile["linkedWorkbooks"]>;

interface LinkedUnits {
  readonly allUnitData: IUnitData;
  readonly unitSheetNameMap: IUnitSheetNameMap;
}

class LinkedCells extends ObjectMatrix<ICellData> {
  readonly #count: number;
  readonly #knownAreas: readonly CellArea[];

  constructor({ cells, knownAreas }: LinkedSheet) {
    super();
    for (const { row, column, value } of cells) this.setValue(row, column, cellOf(value));
    this.#count = cells.length;
    this.#knownAreas = knownAreas;
  }

  knows(area: CellArea): boolean {
    return this.#hasAll(area) || this.#knownAreas.some((known) => areaHolds(known, area));
  }

  #hasAll(area: CellArea): boolean {
    if (cellCountOf(area) > this.#count) return false;
    for (let row = area.startRow; row <= area.endRow; row++)
      for (let column = area.startColumn; column <= area.endColumn; column++)
        if (!this.getValue(row, column)) return false;
    return true;
  }
}

function cellOf(value: CellScalar): ICellData {
  if (typeof value === "boolean") return { v: value ? 1 : 0, t: CellValueType.BOOLEAN };
  return { v: value, t: typeof value === "number" ? CellValueType.NUMBER : CellValueType.STRING };
}

const WHOLE_SHEET = { rowCount: FORMULA_MAX_ROW + 1, columnCount: FORMULA_MAX_COLUMN + 1 };
const units = new WeakMap<LinkedWorkbooks, LinkedUnits>();

/**
 * The linked workbooks with their numbers as ids, since the engine reads the number in "[1]Data!A1" as a workbook's id.
 */
export function linkedUnitsOf({ linkedWorkbooks }: Pick<WorkbookFile, "linkedWorkbooks">): LinkedUnits | undefined {
  if (!linkedWorkbooks) return undefined;
  const known = units.get(linkedWorkbooks);
  if (known) return known;
  const made: LinkedUnits = { allUnitData: {}, unitSheetNameMap: {} };
  linkedWorkbooks.forEach((sheets, at) => {
    const unitId = String(at + 1);
    const idOf = ({ name }: LinkedSheet) => `[${unitId}]${name}`;
    made.allUnitData[unitId] = Object.fromEntries(
      sheets.map((sheet) => [
        idOf(sheet),
        { cellData: new LinkedCells(sheet), ...WHOLE_SHEET, rowData: {}, columnData: {} },
      ]),
    );
    made.unitSheetNameMap[unitId] = Object.fromEntries(sheets.map((sheet) => [sheet.name, idOf(sheet)]));
  });
  units.set(linkedWorkbooks, made);
  return made;
}

/** A reference, function or operator in a formula. Its arguments are also parts. */
interface FormulaPart {
  getValue(): FunctionVariantType | null | undefined;
  setValue(value: FunctionVariantType): void;
}

const guarded = new WeakSet<object>();

/** Returns an error for cells of other workbooks that the file hasn't stored. The engine would treat them as empty. */
export function refuseUnknownCells(): void {
  const { prototype } = Interpreter;
  if (guarded.has(prototype)) return;
  guarded.add(prototype);
  const compute = Reflect.get(prototype, "_execute") as (part: FormulaPart, ...offset: number[]) => unknown;
  const computeAsync = Reflect.get(prototype, "_executeAsync") as (
    ...args: Parameters<typeof compute>
  ) => Promise<unknown>;
  const refuse = (part: FormulaPart) => {
    const value = part.getValue();
    if (!(value instanceof BaseReferenceObject) || !value.getForcedUnitId()) return;
    const cells = value.getCurrentActiveSheetData()?.cellData;
    if (cells instanceof LinkedCells && !cells.knows(value.getRangePosition()))
      part.setValue(ErrorValueObject.create(ErrorType.REF));
  };
  Reflect.set(prototype, "_execute", function (this: Interpreter, ...args: Parameters<typeof compute>) {
    const state = compute.apply(this, args);
    refuse(args[0]);
    return state;
  });
  Reflect.set(prototype, "_executeAsync", async function (this: Interpreter, ...args: Parameters<typeof compute>) {
    const state = await computeAsync.apply(this, args);
    refuse(args[0]);
    return state;
  });
}
