/**
 * Computes a single formula with the engine of the view. The cells that it refers to must already have their values.
 */
import { IUniverInstanceService, LogLevel, Styles, Univer, UniverInstanceType, Workbook } from "@univerjs/core";
import {
  ArrayValueObject,
  AstTreeBuilder,
  BaseReferenceObject,
  ErrorType,
  ErrorValueObject,
  FORMULA_REF_TO_ARRAY_CACHE,
  type FunctionVariantType,
  generateAstNode,
  IDefinedNamesService,
  IFormulaCurrentConfigService,
  IFormulaDependencyGenerator,
  IFormulaRuntimeService,
  IFunctionService,
  Interpreter,
  ISheetRowFilteredService,
  Lexer,
  UniverFormulaEnginePlugin,
} from "@univerjs/engine-formula";
import {
  type CellScalar,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type WorkbookFile,
} from "../../../shared/workbook/index.ts";
import { formulaTables } from "../../file/portable.ts";
import { readsOtherWorkbooks, type SheetArea } from "../../formulas/index.ts";
import { functionsFor, linkedUnitsOf, singleValueOf, unitRangesOf } from "../../functions/index.ts";
import type { FormulaCell, LoadedCells } from "./cells.ts";
import type { CopiedFormula } from "./references.ts";

type BaseAstNode = ReturnType<typeof generateAstNode>;
type Place = Pick<FormulaCell, "sheetId" | "row" | "column">;

let evaluators = 0;
/** Formulas may refer to cells beyond the last one that is in use. */
const WHOLE_SHEET = { rowCount: FORMULA_MAX_ROW + 1, columnCount: FORMULA_MAX_COLUMN + 1 };

/** Leaves out what the engine needs to follow edits. */
class ComputingPlugin extends UniverFormulaEnginePlugin {
  override onReady(): void {}
}

export class Evaluator {
  /** The workbook's id. It is unique, since all evaluators share the engine's cache of parsed formulas. */
  readonly #unitId = `workbook ${++evaluators}`;
  readonly #univer = new Univer({ logLevel: LogLevel.SILENT });
  readonly #config: IFormulaCurrentConfigService;
  readonly #runtime: IFormulaRuntimeService;
  readonly #lexer: Lexer;
  readonly #trees: AstTreeBuilder;
  readonly #interpreter: Interpreter;

  constructor(
    private readonly cells: LoadedCells,
    private readonly file: Pick<WorkbookFile, "date1904" | "linkedWorkbooks" | "definedNames">,
  ) {
    this.#univer.registerPlugin(ComputingPlugin);
    const injector = this.#univer.__getInjector();
    injector.get(IUniverInstanceService).registerCtorForType(UniverInstanceType.UNIVER_SHEET, Workbook);
    const sheets = [...cells.sheets.values()].map(({ metadata }) => metadata);
    this.#univer.createUnit(UniverInstanceType.UNIVER_SHEET, {
      id: this.#unitId,
      sheetOrder: sheets.map(({ id }) => id),
      sheets: Object.fromEntries(sheets.map(({ id, name }) => [id, { id, name, ...WHOLE_SHEET }])),
    });
    const functions = functionsFor(file.date1904 === true, formulaTables(sheets));
    injector.replace([IFunctionService, { useValue: functions }]);
    injector
      .get(ISheetRowFilteredService)
      .register((unit, sheetId, row) => unit === this.#unitId && cells.sheet(sheetId).filtered.has(row));
    // INDIRECT can refer to defined names. In the formulas themselves, these have already been replaced.
    const names = file.definedNames.flatMap(({ name, formula, sheetIndex }) =>
      sheetIndex === undefined ? [[name, { id: name, name, formulaOrRefString: formula }] as const] : [],
    );
    injector.get(IDefinedNamesService).registerDefinedNames(this.#unitId, Object.fromEntries(names));
    this.#config = injector.get(IFormulaCurrentConfigService);
    this.#runtime = injector.get(IFormulaRuntimeService);
    this.#lexer = injector.get(Lexer);
    this.#trees = injector.get(AstTreeBuilder);
    this.#interpreter = injector.get(Interpreter);
  }

  /** Prepares the engine before the first formula of a calculation. */
  begin(): void {
    const sheets = [...this.cells.sheets.values()];
    const linked = linkedUnitsOf(this.file);
    this.#config.load({
      formulaData: {},
      arrayFormulaCellData: {},
      arrayFormulaRange: {},
      forceCalculate: false,
      dirtyRanges: [],
      dirtyNameMap: {},
      dirtyDefinedNameMap: {},
      dirtyUnitFeatureMap: {},
      dirtyUnitOtherFormulaMap: {},
      allUnitData: {
        ...linked?.allUnitData,
        [this.#unitId]: Object.fromEntries(
          sheets.map(({ metadata: { id }, cells, rowData }) => [
            id,
            { cellData: cells, ...WHOLE_SHEET, rowData, columnData: {} },
          ]),
        ),
      },
      unitStylesData: { [this.#unitId]: new Styles({}) },
      unitSheetNameMap: {
        ...linked?.unitSheetNameMap,
        [this.#unitId]: Object.fromEntries(sheets.map(({ metadata }) => [metadata.name, metadata.id])),
      },
    });
    this.#runtime.reset();
    this.forgetAreas();
  }

  /** Clears the engine's cache of ranges, which isn't updated when one of their cells changes. */
  forgetAreas(): void {
    FORMULA_REF_TO_ARRAY_CACHE.clear();
  }

  evaluate(place: Place, formula: CopiedFormula): CellScalar {
    return this.#calculate(place, formula, (result) => scalarOf(singleValueOf(result, place)));
  }

  /** The results of a formula for several cells, by their positions in its area. */
  evaluateArray(place: Place, formula: string): ResultAt {
    return this.#calculate(place, { formula }, resultsOf);
  }

  #calculate<Result>(
    place: Place,
    { formula, rows = 0, columns = 0 }: CopiedFormula,
    read: (result: FunctionVariantType) => Result,
  ): Result {
    return this.#withTree(place, formula, (node) => {
      const result = this.#interpreter.execute({ node, refOffsetX: columns, refOffsetY: rows });
      const isLost = scalarOf(result) === ErrorType.NAME && readsOtherWorkbooks(formula);
      return read(isLost ? ErrorValueObject.create(ErrorType.REF) : result);
    });
  }

  /**
   * The areas that are found by functions such as OFFSET, beginning with the innermost one of the formula. Undefined
   * after the last one.
   */
  areasFoundBy(place: Place, formula: string, index: number): SheetArea[] | undefined {
    return this.#withTree(place, formula, (tree) => {
      const node = findingNodes(tree)[index];
      if (!node) return undefined;
      const found = this.#interpreter.execute({ node, refOffsetX: 0, refOffsetY: 0 });
      if (!(found instanceof BaseReferenceObject)) return [];
      return unitRangesOf(found).flatMap(({ unitId, sheetId, range }) =>
        unitId === this.#unitId && this.cells.sheets.has(sheetId) ? { sheetId, area: range } : [],
      );
    });
  }

  #withTree<Result>({ sheetId, row, column }: Place, formula: string, use: (node: BaseAstNode) => Result): Result {
    const { rowCount, columnCount } = WHOLE_SHEET;
    const node = generateAstNode(this.#unitId, formula, this.#lexer, this.#trees, this.#config);
    this.#config.setExecuteUnitId(this.#unitId);
    this.#config.setExecuteSubUnitId(sheetId);
    this.#runtime.setCurrent(row, column, rowCount, columnCount, sheetId, this.#unitId);
    try {
      return use(node);
    } finally {
      node.resetCalculationState();
    }
  }

  dispose(): void {
    // The end of this service empties the engine's cache of parsed formulas, which would keep the workbook in memory.
    this.#univer.__getInjector().get(IFormulaDependencyGenerator);
    this.#univer.dispose();
  }
}

/** What the engine calls the nodes of plain references. */
const REFERENCE = 1;

/** The functions that find cells, and the ranges up to computed ones, as in A1:INDEX(A1:A9,5). */
function findingNodes(node: BaseAstNode): BaseAstNode[] {
  const children = node.getChildren();
  const isFinding =
    node.isAddress() || (node.getToken() === ":" && children.some(({ nodeType }) => nodeType !== REFERENCE));
  return [...children.flatMap(findingNodes), ...(isFinding ? [node] : [])];
}

type ResultAt = (row: number, column: number) => CellScalar;

/** Results in a single row or column are repeated. Cells outside of the results are errors. */
function resultsOf(result: FunctionVariantType): ResultAt {
  if (result instanceof BaseReferenceObject) return resultsOf(result.toArrayValueObject());
  if (!(result instanceof ArrayValueObject)) {
    const value = scalarOf(result);
    return () => value;
  }
  const [rows, columns] = [result.getRowCount(), result.getColumnCount()];
  const values = Array.from({ length: rows }, (_, row) =>
    Array.from({ length: columns }, (_, column) => {
      const value = result.get(row, column);
      return value ? scalarOf(value) : 0;
    }),
  );
  return (row, column) => values[rows === 1 ? 0 : row]?.[columns === 1 ? 0 : column] ?? ErrorType.NA;
}

/** Converts a result to a single value. For an area, this is its first cell. */
function scalarOf(result: FunctionVariantType): CellScalar {
  if (result instanceof BaseReferenceObject) return scalarOf(result.toArrayValueObject());
  if (result instanceof ArrayValueObject) return scalarOf(result.getFirstCell());
  return result.isNull() ? 0 : result.getValue();
}
