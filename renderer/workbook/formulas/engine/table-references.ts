/**
 * Recomputes formulas with references to tables or spans of sheets when these change, although the texts of the
 * formulas stay the same. It also translates such references for the engine, which doesn't understand them.
 */
import {
  ICommandService,
  type Injector,
  IUniverInstanceService,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import {
  FormulaDataModel,
  IActiveDirtyManagerService,
  IDefinedNamesService,
  type IFormulaDirtyData,
  IFunctionService,
  LexerNode,
  LexerTreeBuilder,
  SetFormulaCalculationStartMutation,
} from "@univerjs/engine-formula";
import { SetWorksheetNameMutation, SetWorksheetOrderMutation } from "@univerjs/sheets";
import { isSameJson } from "../../../../shared/index.ts";
import {
  type FormulaTable,
  formulaFault,
  readsSpan,
  resolveTableReferences,
  type SheetOwnName,
  spellOutSheetNames,
  spellOutSpans,
  spellOutSpillOperators,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { createEditJournal, ownNamesOfSheets } from "../../journal/index.ts";
import { type LazyWorkbook, type Ref, unitIdOf } from "../../view/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";
import { ColumnSpans } from "../sources/column-spans.ts";
import { followRenamedColumns } from "./moves/renamed-columns.ts";
import { type GridTable, tablesOf } from "./workbook-tables.ts";

const RETURN = "\uE00D";
const FEED = "\uE00A";
// Brackets precede texts in the pattern, since quotes within them don't begin a text.
const TEXT = /'(?:[^']|'')*'|\[[^\]]*\]|"(?:[^"]|"")*"/g;

export function installTableReferences(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { univer } = runtime;
  const injector = univer.__getInjector();
  const functions = injector.get(IFunctionService);
  const workbooks = injector.get(IUniverInstanceService);
  let workbook: LazyWorkbook | undefined;
  let known: Known = { tables: [], sheetNames: [], ownNames: [] };
  let file: LazyWorkbook["file"] | undefined;
  const hook = injector.get(ICommandService).beforeCommandExecuted(({ id, params }) => {
    if (id !== SetFormulaCalculationStartMutation.id) return;
    const current = lazyWorkbookRef.current ?? undefined;
    const unit = workbooks.getCurrentUnitOfType<Workbook>(UniverInstanceType.UNIVER_SHEET);
    const sheets = unit?.getSheets() ?? [];
    if (unit) forgetRemovedSheets(unit, params as IFormulaDirtyData | undefined);
    const now: Known = {
      tables: current ? tablesOf(current) : [],
      sheetNames: sheets.map((sheet) => sheet.getName()),
      ownNames: current ? ownNamesOfSheets(current) : [],
    };
    // The stored results of a newly opened file belong to the tables and sheets that the file has.
    const isNew = current !== workbook;
    const before = isNew && current ? knownInFile(current) : file === current?.file ? known : afterSave(known);
    workbook = current;
    file = current?.file;
    if (!isSameJson(now, known)) {
      known = now;
      if (!isNew) followRenamedColumns(runtime, before.tables, now.tables);
      // The engine caches parsed formulas, with the places of their tables. Most are cached under a hash, so none can
      // be removed on its own.
      functions.deleteFormulaAstCacheKey("");
    }
    const isOutdated = [
      ...(isSameJson(now.tables, before.tables) ? [] : [readsTable(now.tables)]),
      ...(isSameJson(now.sheetNames, before.sheetNames) ? [] : [readsSpan, findsSheets(injector, workbook)]),
    ];
    if (isOutdated.length > 0 && params)
      computeFormulas(injector, params as IFormulaDirtyData, (formula) => isOutdated.some((is) => is(formula)));
  });
  // By default, the engine doesn't compute anything when sheets are reordered or renamed.
  const dirty = injector.get(IActiveDirtyManagerService);
  for (const { id } of [SetWorksheetOrderMutation, SetWorksheetNameMutation])
    dirty.register(id, { commandId: id, getDirtyData: () => ({}) });
  const names = injector.get(IDefinedNamesService);
  const isOfWorkbook = (name: string) => !!workbook && names.getValueByName(unitIdOf(workbook.file), name) !== null;
  const restoreLexer = patchFormulaLexer(injector.get(LexerTreeBuilder), () => known, isOfWorkbook);
  return inReverse([() => hook.dispose(), restoreLexer]);
}

/** The tables, sheets and names to which formulas may refer. */
interface Known {
  readonly tables: readonly GridTable[];
  /** In the order of their tabs. */
  readonly sheetNames: readonly string[];
  readonly ownNames: readonly SheetOwnName[];
}

const knownInFile = ({ file }: LazyWorkbook): Known => ({
  tables: tablesOf({ file, editJournal: createEditJournal() }),
  sheetNames: file.sheets.map(({ name }) => name),
  ownNames: ownNamesOfSheets({ file, editJournal: createEditJournal() }),
});

/** After a save, the file has the column names that were typed before it. */
const afterSave = (known: Known): Known => ({
  ...known,
  tables: known.tables.map((table) => ({ ...table, formerNames: table.columns })),
});

/** Matches the bracket of a table reference, but not that of another workbook as in "[1]Data!A1". */
const BRACKET = /\[(?!\d+\])/;

interface FormulaCell {
  readonly f: string;
  readonly si?: string;
}

function readsTable(tables: readonly FormulaTable[]): (formula: string) => boolean {
  const names = tables.map(({ name }) => name.toLowerCase());
  // Formulas such as "=COUNT(Sales)" name a table without brackets.
  return (formula) => BRACKET.test(formula) || names.some((name) => formula.toLowerCase().includes(name));
}

/** A name that no sheet can have. */
const IMPOSSIBLE_NAME = "/";

/**
 * The engine treats all changed sheets as existing ones, and would find a removed sheet by its name. So it gets
 * another.
 */
function forgetRemovedSheets(workbook: Workbook, calculation: IFormulaDirtyData | undefined): void {
  const changed = calculation?.dirtyNameMap?.[workbook.getUnitId()] ?? {};
  for (const sheetId of Object.keys(changed))
    if (!workbook.getSheetBySheetId(sheetId)) changed[sheetId] = IMPOSSIBLE_NAME;
}

const FINDS_SHEETS = /\b(INDIRECT|SHEETS?|CELL)\s*\(/i;

/** Whether a formula finds sheets by their names or places, in its own text or through a defined name. */
function findsSheets(injector: Injector, workbook: LazyWorkbook | undefined): (formula: string) => boolean {
  const names = workbook && injector.get(IDefinedNamesService).getDefinedNameMap(unitIdOf(workbook.file));
  const isNamed = Object.values(names ?? {}).some(({ formulaOrRefString }) => FINDS_SHEETS.test(formulaOrRefString));
  return (formula) => FINDS_SHEETS.test(formula) || (isNamed && formulaUsesName(formula));
}

function computeFormulas(
  injector: Injector,
  calculation: IFormulaDirtyData,
  isAffected: (formula: string) => boolean,
): void {
  const dirtyRanges = [...(calculation.dirtyRanges ?? [])];
  for (const [unitId, sheets] of Object.entries(injector.get(FormulaDataModel).getFormulaData())) {
    // Cells are joined into areas, since the engine compares each range with every formula.
    const dirty = new ColumnSpans();
    for (const [sheetId, rows] of Object.entries(sheets ?? {})) {
      const cells = Object.entries(rows ?? {}).flatMap(([row, columns]) =>
        Object.entries<FormulaCell | null | undefined>(columns ?? {}).flatMap(([column, cell]) =>
          cell ? [{ row: Number(row), column: Number(column), cell }] : [],
        ),
      );
      // Only the first cell of a shared formula holds its text.
      const shared = new Set(cells.flatMap(({ cell: { f, si } }) => (si && isAffected(f) ? si : [])));
      for (const { row, column, cell } of cells)
        if (isAffected(cell.f) || (cell.si && shared.has(cell.si))) dirty.add(sheetId, row, column);
    }
    for (const { sheetId, area } of dirty.areas()) dirtyRanges.push({ unitId, sheetId, range: area });
  }
  calculation.dirtyRanges = dirtyRanges;
}

/** Translates what the engine's lexer doesn't understand. The cells keep their formulas as written. */
function patchFormulaLexer(
  lexer: LexerTreeBuilder,
  known: () => Known,
  isOfWorkbook: (name: string) => boolean,
): Disposer {
  const toEngineSyntax = (formula: string) => {
    const { ownNames, sheetNames, tables } = known();
    const named = spellOutSheetNames(formula, ownNames, isOfWorkbook);
    return resolveTableReferences(spellOutSpillOperators(spellOutSpans(named, sheetNames)), tables);
  };
  /**
   * Resets the lexer's state, which it doesn't do itself. After a formula with an unmatched "[", it would misread all
   * others.
   */
  const forgetBrackets = () => {
    Reflect.set(lexer, "_squareBracketState", 0);
    Reflect.set(lexer, "_tableBracketState", false);
  };
  const disposers = [
    wrapMethod(lexer, "treeBuilder", (build) => (formula, isForComputing = true, names) => {
      // Editors call this without computing. They count characters in the result, so the text must stay the same.
      const text = isForComputing ? toEngineSyntax(formula) : formula;
      const masked = maskFormulaLineBreaks(text);
      forgetBrackets();
      const tree = build(
        masked,
        isForComputing,
        names && {
          ...names,
          getValueByName(unitId, name) {
            const found = names.getValueByName(unitId, name);
            return found && { ...found, formulaOrRefString: toEngineSyntax(found.formulaOrRefString) };
          },
        },
      );
      if (masked !== text && tree instanceof LexerNode) unmaskTree(tree);
      return tree;
    }),
    // The lexer would add a closing bracket to "=-A1:A3".
    wrapMethod(lexer, "checkIfAddBracket", (count) => (formula) => (formulaFault(formula) ? count(formula) : 0)),
    wrapMethod(lexer, "sequenceNodesBuilder", (build) => (formula) => {
      const masked = maskFormulaLineBreaks(formula);
      forgetBrackets();
      const nodes = build(masked);
      if (masked === formula) return nodes;
      return nodes?.map((node) =>
        typeof node === "string" ? unmaskLineBreaks(node) : { ...node, token: unmaskLineBreaks(node.token) },
      );
    }),
  ];
  return inReverse(disposers);
}

/**
 * The engine reads line breaks as spaces, even within texts. So line breaks in texts are replaced by other characters.
 */
function maskFormulaLineBreaks(formula: string): string {
  if (!/[\r\n]/.test(formula) || formula.includes(RETURN) || formula.includes(FEED)) return formula;
  return formula.replace(TEXT, (part) =>
    part.startsWith('"') ? part.replaceAll("\r", RETURN).replaceAll("\n", FEED) : part,
  );
}

function unmaskLineBreaks(text: string): string {
  return text.replaceAll(RETURN, "\r").replaceAll(FEED, "\n");
}

function unmaskTree(node: LexerNode): void {
  node.setToken(unmaskLineBreaks(node.getToken()));
  node.setChildren(
    node.getChildren().map((child) => {
      if (!(child instanceof LexerNode)) return unmaskLineBreaks(child);
      unmaskTree(child);
      return child;
    }),
  );
}
