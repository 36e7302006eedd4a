/**
 * Lists of areas. INDIRECT and OFFSET return one if they are given an array of texts or offsets. Functions that take a
 * single range then return a result for each area:
 * =SUM(SUMIF(INDIRECT({"1月","2月"}&"!B:B"),"餐饮",INDIRECT({"1月","2月"}&"!C:C"))).
 */
import {
  ArrayValueObject,
  type BaseFunction,
  BaseReferenceObject,
  type BaseValueObject,
  ErrorType,
  ErrorValueObject,
  FormulaDependencyGenerator,
  type FunctionVariantType,
} from "@univerjs/engine-formula";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../shared/workbook/index.ts";
import { isWholeReference } from "../formulas/index.ts";
import { asValue } from "./columns/column-memory.ts";
import { corrected } from "./corrected-functions.ts";
import { setFilteredRows } from "./filtered-rows.ts";
import { isLost } from "./sheet-names.ts";
import { firstValue } from "./values.ts";

type Area = BaseReferenceObject | BaseValueObject;
type UnitRange = ReturnType<BaseReferenceObject["toUnitRange"]>;

interface UnitRanges extends UnitRange {
  readonly all: readonly UnitRange[];
}

const arrayOf = (rows: BaseValueObject[][]) =>
  ArrayValueObject.create({
    calculateValueList: rows,
    rowCount: rows.length,
    columnCount: rows[0]?.length ?? 0,
    unitId: "",
    sheetId: "",
    row: -1,
    column: -1,
  });

function isCell(area: Area): boolean {
  if (!(area instanceof BaseReferenceObject)) return true;
  const { startRow, endRow, startColumn, endColumn } = area.getRangePosition();
  return startRow === endRow && startColumn === endColumn;
}

class AreaList extends BaseReferenceObject {
  constructor(readonly areas: readonly (readonly Area[])[]) {
    super("");
  }

  get references(): BaseReferenceObject[] {
    return this.areas.flat().filter((area) => area instanceof BaseReferenceObject);
  }

  override isMultiArea(): boolean {
    return true;
  }

  firstCells(): ArrayValueObject {
    return arrayOf(this.areas.map((row) => row.map((area) => firstValue(area))));
  }

  /** As an array of values, each area is an error unless it is a single cell. */
  override toArrayValueObject(): ArrayValueObject {
    return arrayOf(
      this.areas.map((row) =>
        row.map((area) => (isCell(area) ? firstValue(area) : ErrorValueObject.create(ErrorType.VALUE))),
      ),
    );
  }

  override getRangePosition(): ReturnType<BaseReferenceObject["getRangePosition"]> {
    const ranges = this.references.map((area) => area.getRangePosition());
    if (ranges.length === 0) return super.getRangePosition();
    return {
      startRow: Math.min(...ranges.map(({ startRow }) => startRow)),
      endRow: Math.max(...ranges.map(({ endRow }) => endRow)),
      startColumn: Math.min(...ranges.map(({ startColumn }) => startColumn)),
      endColumn: Math.max(...ranges.map(({ endColumn }) => endColumn)),
    };
  }

  override getUnitId(): string {
    return this.references[0]?.getUnitId() ?? super.getUnitId();
  }

  override getSheetId(): string {
    return this.references[0]?.getSheetId() ?? super.getSheetId();
  }

  override setFilteredOutRows(rows: number[]): void {
    setFilteredRows(this.references, rows);
  }

  override toUnitRange(): UnitRange {
    const all = this.references.map((area) => area.toUnitRange());
    const ranges: UnitRanges = { ...(all[0] ?? super.toUnitRange()), all };
    return ranges;
  }
}

/** The methods by which the engine sets up a reference that a function has returned. */
const GIVEN = [
  "setForcedSheetId",
  "setUnitData",
  "setArrayFormulaCellData",
  "setArrayFormulaRange",
  "setRuntimeData",
  "setRuntimeArrayFormulaCellData",
  "setRuntimeArrayFormulaRange",
  "setRuntimeFeatureCellData",
] as const;
for (const name of GIVEN)
  Reflect.set(AreaList.prototype, name, function (this: AreaList, given: never) {
    for (const area of this.references) area[name](given);
  });

type Find = (this: object, nodes: unknown, ...offset: number[]) => Promise<UnitRange[]>;

let isPatched = false;

/** All areas to which a reference leads. */
export function unitRangesOf(reference: BaseReferenceObject): readonly UnitRange[] {
  const range = reference.toUnitRange();
  return "all" in range ? (range as UnitRanges).all : [range];
}

/**
 * Lets the engine find all areas of a list. It has to compute the formulas in them before the function that returned
 * them.
 */
export function followAllAreas(): void {
  if (isPatched) return;
  isPatched = true;
  const { prototype } = FormulaDependencyGenerator;
  const own: Find = Reflect.get(prototype, "_getRangeListByFunctionRefNode");
  const find: Find = async function (nodes, ...offset) {
    const ranges = await own.call(this, nodes, ...offset);
    return ranges.flatMap((range) => ("all" in range ? (range as UnitRanges).all : range));
  };
  Reflect.set(prototype, "_getRangeListByFunctionRefNode", find);
}

function isOnSheet(area: unknown): boolean {
  if (!(area instanceof BaseReferenceObject)) return true;
  const { startRow, startColumn, endRow, endColumn } = area.getRangeData();
  return !(startRow < 0 || startColumn < 0 || endRow > FORMULA_MAX_ROW || endColumn > FORMULA_MAX_COLUMN);
}

/**
 * Corrects INDIRECT. The engine's own accepts no array of texts. It reads "!A1" and "''!A1" as a cell of the formula's own
 * sheet, "B1.5" as B15, and "B2:" or an undefined name such as "laptopformat1" as so many cells that the calculation never
 * ends.
 */
export const correctIndirect = (own: BaseFunction) =>
  corrected(own, (calculate) => (text, ...style) => {
    const [byLetters] = style;
    const isByNumbers = byLetters !== undefined && !firstValue(byLetters).getValue();
    const find = (one: BaseValueObject) => {
      const found = isWholeReference(String(one.getValue()), isByNumbers) ? calculate(one, ...style) : undefined;
      return found && isOnSheet(found) ? found : ErrorValueObject.create(ErrorType.REF);
    };
    if (!(text instanceof ArrayValueObject)) return find(text);
    const areas = Array.from({ length: text.getRowCount() }, (_, row) =>
      Array.from({ length: text.getColumnCount() }, (_, column) => find(text.get(row, column) ?? text) as Area),
    );
    return new AreaList(areas);
  });

/** Corrects OFFSET. For an array of offsets, the engine's own returns areas without values. */
const correctOffset = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    const found = calculate(...values);
    if (!(found instanceof BaseReferenceObject) || !found.isMultiArea()) return found;
    const areas: Area[][] = Reflect.apply(Reflect.get(found, "getAreas"), found, []);
    return new AreaList(areas);
  });

/** The element for a row and column of the result. An array with a single row or column is repeated. */
function placeIn(value: FunctionVariantType, row: number, column: number): FunctionVariantType {
  const at = (places: number, place: number) => (places === 1 ? 0 : place);
  if (value instanceof AreaList) {
    const area = value.areas[at(value.areas.length, row)]?.[at(value.areas[0]?.length ?? 0, column)];
    if (!area) return ErrorValueObject.create(ErrorType.NA);
    return area instanceof BaseReferenceObject && isLost(area) ? ErrorValueObject.create(ErrorType.REF) : area;
  }
  if (!(value instanceof ArrayValueObject)) return value;
  return (
    value.get(at(value.getRowCount(), row), at(value.getColumnCount(), column)) ?? ErrorValueObject.create(ErrorType.NA)
  );
}

/**
 * Makes a function return a result for each area of a list. `isRange` tells whether the argument at an index is a
 * range. Arrays in other arguments are gone through together with the areas.
 */
export const forEachArea = (own: BaseFunction, isRange: (place: number) => boolean) =>
  corrected(own, (calculate) => (...given) => {
    const values: FunctionVariantType[] = given;
    if (!values.some((value) => value instanceof AreaList)) return calculate(...given);
    const lists = values.map((value, place) => (isRange(place) ? value : asValue(value)));
    const sizes = lists.flatMap((value) =>
      value instanceof AreaList
        ? [[value.areas.length, value.areas[0]?.length ?? 0] as const]
        : value instanceof ArrayValueObject
          ? [[value.getRowCount(), value.getColumnCount()] as const]
          : [],
    );
    const [rows, columns] = [Math.max(...sizes.map(([count]) => count)), Math.max(...sizes.map(([, count]) => count))];
    return arrayOf(
      Array.from({ length: rows }, (_, row) =>
        Array.from({ length: columns }, (_, column) => {
          const single = lists.map((value) => placeIn(value, row, column));
          const failed = single.find((value) => value instanceof ErrorValueObject);
          return failed ?? firstValue(calculate(...(single as BaseValueObject[])) as BaseValueObject);
        }),
      ),
    );
  });

/** Corrects N and T, which take the first cell of an area. For a list of areas, they return the first cell of each. */
function correctFirstCells(own: BaseFunction): BaseFunction {
  const copy = corrected(own, (calculate) => (value: FunctionVariantType) => {
    const values = value instanceof AreaList ? value.firstCells() : value;
    return values instanceof ArrayValueObject
      ? values.mapValue((one) => calculate(one) as BaseValueObject)
      : calculate(firstValue(values));
  });
  copy.needsReferenceObject = true;
  return copy;
}

/** Corrects ROW, for which the engine reads all cells: those of ROW(1:3000), as people count, are 49 million. */
function correctRow(own: BaseFunction): BaseFunction {
  const copy = corrected(own, (calculate) => (...values) => {
    const [area]: FunctionVariantType[] = values;
    if (!(area instanceof BaseReferenceObject) || area.isMultiArea() || isLost(area))
      return calculate(...values.map(asValue));
    const { startRow: row, endRow, startColumn: column } = area.getRangePosition();
    // Whole columns end with their last cell in use.
    if (endRow >= FORMULA_MAX_ROW) return calculate(asValue(area));
    const place = { unitId: area.getUnitId(), sheetId: area.getSheetId(), row, column };
    const rows = { calculateValueList: [], rowCount: endRow - row + 1, columnCount: 1 };
    return calculate(ArrayValueObject.create({ ...rows, ...place }));
  });
  copy.needsReferenceObject = true;
  return copy;
}

export const AREA_FUNCTIONS = [
  { name: "ROW", correct: correctRow },
  { name: "OFFSET", correct: correctOffset },
  { name: "N", correct: correctFirstCells },
  { name: "T", correct: correctFirstCells },
];
