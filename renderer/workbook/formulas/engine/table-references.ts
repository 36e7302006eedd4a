/**
 * Formulas that name a table, or a span of sheets, follow it: rows and sheets come and go, while the formulas stay as they
 * are.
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
import { followRenamedColumns } from "./renamed-columns.ts";
import { type GridTable, tablesOf } from "./workbook-tables.ts";

const RETURN = "\uE00D";
const FEED = "\uE00A";
// Brackets come first: within them nothing is a text.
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
    // The results in a file were computed with the tables and sheets that it has.
    const isNew = current !== workbook;
    const before = isNew && current ? knownInFile(current) : file === current?.file ? known : afterSave(known);
    workbook = current;
    file = current?.file;
    if (!isSame(now, known)) {
      known = now;
      if (!isNew) followRenamedColumns(runtime, before.tables, now.tables);
      // The engine remembers how it read a formula, and with it where the tables were. It finds no single one again: most
      // are kept under a hash.
      functions.deleteFormulaAstCacheKey("");
    }
    const isOutdated = [
      ...(isSame(now.tables, before.tables) ? [] : [readsTable(now.tables)]),
      ...(isSame(now.sheetNames, before.sheetNames) ? [] : [readsSpan, findsSheets(injector, workbook)]),
    ];
    if (isOutdated.length > 0 && params)
      computeFormulas(injector, params as IFormulaDirtyData, (formula) => isOutdated.some((is) => is(formula)));
  });
  // The engine takes no notice of sheets that change their places or names.
  const dirty = injector.get(IActiveDirtyManagerService);
  for (const { id } of [SetWorksheetOrderMutation, SetWorksheetNameMutation])
    dirty.register(id, { commandId: id, getDirtyData: () => ({}) });
  const names = injector.get(IDefinedNamesService);
  const isOfWorkbook = (name: string) => !!workbook && names.getValueByName(unitIdOf(workbook.file), name) !== null;
  const restoreLexer = patchFormulaLexer(injector.get(LexerTreeBuilder), () => known, isOfWorkbook);
  return inReverse([() => hook.dispose(), restoreLexer]);
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** What the words of formulas mean. */
interface Known {
  readonly tables: readonly GridTable[];
  /** In their order. */
  readonly sheetNames: readonly string[];
  readonly ownNames: readonly SheetOwnName[];
}

const knownInFile = ({ file }: LazyWorkbook): Known => ({
  tables: tablesOf({ file, editJournal: createEditJournal() }),
  sheetNames: file.sheets.map(({ name }) => name),
  ownNames: ownNamesOfSheets({ file, editJournal: createEditJournal() }),
});

/** The file has the names by then that were typed before. */
const afterSave = (known: Known): Known => ({
  ...known,
  tables: known.tables.map((table) => ({ ...table, formerNames: table.columns })),
});

/** Not the one of another workbook, as in "[1]Data!A1". A table with such a column is found by its name. */
const BRACKET = /\[(?!\d+\])/;

interface FormulaCell {
  readonly f: string;
  readonly si?: string;
}

function readsTable(tables: readonly FormulaTable[]): (formula: string) => boolean {
  const names = tables.map(({ name }) => name.toLowerCase());
  // "=COUNT(Sales)" has no brackets.
  return (formula) => BRACKET.test(formula) || names.some((name) => formula.toLowerCase().includes(name));
}

/** As no sheet can be called. */
const NO_NAME = "/";

/** The engine takes changed sheets for some that are there, and would find a removed one by its name. */
function forgetRemovedSheets(workbook: Workbook, calculation: IFormulaDirtyData | undefined): void {
  const changed = calculation?.dirtyNameMap?.[workbook.getUnitId()] ?? {};
  for (const sheetId of Object.keys(changed)) if (!workbook.getSheetBySheetId(sheetId)) changed[sheetId] = NO_NAME;
}

const FINDS_SHEETS = /\b(INDIRECT|SHEETS?|CELL)\s*\(/i;

/** Whether a formula looks for sheets by their names or places, itself or by way of a name. */
function findsSheets(injector: Injector, workbook: LazyWorkbook | undefined): (formula: string) => boolean {
  const names = workbook && injector.get(IDefinedNamesService).getDefinedNameMap(unitIdOf(workbook.file));
  const isNamed = Object.values(names ?? {}).some(({ formulaOrRefString }) => FINDS_SHEETS.test(formulaOrRefString));
  return (formula) => FINDS_SHEETS.test(formula) || (isNamed && formulaUsesName(formula));
}

function computeFormulas(
  injector: Injector,
  calculation: IFormulaDirtyData,
  isMeant: (formula: string) => boolean,
): void {
  const dirtyRanges = [...(calculation.dirtyRanges ?? [])];
  for (const [unitId, sheets] of Object.entries(injector.get(FormulaDataModel).getFormulaData())) {
    // A range for each cell would make the engine compare every one of them with every formula.
    const dirty = new ColumnSpans();
    for (const [sheetId, rows] of Object.entries(sheets ?? {})) {
      const cells = Object.entries(rows ?? {}).flatMap(([row, columns]) =>
        Object.entries<FormulaCell | null | undefined>(columns ?? {}).flatMap(([column, cell]) =>
          cell ? [{ row: Number(row), column: Number(column), cell }] : [],
        ),
      );
      // Of formulas that were filled down, only the first has a text.
      const shared = new Set(cells.flatMap(({ cell: { f, si } }) => (si && isMeant(f) ? si : [])));
      for (const { row, column, cell } of cells)
        if (isMeant(cell.f) || (cell.si && shared.has(cell.si))) dirty.add(sheetId, row, column);
    }
    for (const { sheetId, area } of dirty.areas()) dirtyRanges.push({ unitId, sheetId, range: area });
  }
  calculation.dirtyRanges = dirtyRanges;
}

/** What the engine's lexer does not understand is put to it in other words. The cells keep their formulas as written. */
function patchFormulaLexer(
  lexer: LexerTreeBuilder,
  known: () => Known,
  isOfWorkbook: (name: string) => boolean,
): Disposer {
  const inEngineWords = (formula: string) => {
    const { ownNames, sheetNames, tables } = known();
    const named = spellOutSheetNames(formula, ownNames, isOfWorkbook);
    return resolveTableReferences(spellOutSpillOperators(spellOutSpans(named, sheetNames)), tables);
  };
  /** The lexer never does: after one formula with a lone "[", it would read every other as if it stood in brackets. */
  const forgetBrackets = () => {
    Reflect.set(lexer, "_squareBracketState", 0);
    Reflect.set(lexer, "_tableBracketState", false);
  };
  const disposers = [
    wrapMethod(lexer, "treeBuilder", (build) => (formula, isForComputing = true, names) => {
      // Editors ask without computing, and count characters in what comes back.
      const text = isForComputing ? inEngineWords(formula) : formula;
      const masked = maskFormulaLineBreaks(text);
      forgetBrackets();
      const tree = build(
        masked,
        isForComputing,
        names && {
          ...names,
          getValueByName(unitId, name) {
            const found = names.getValueByName(unitId, name);
            return found && { ...found, formulaOrRefString: inEngineWords(found.formulaOrRefString) };
          },
        },
      );
      if (masked !== text && tree instanceof LexerNode) unmaskTree(tree);
      return tree;
    }),
    // It would close a bracket behind "=-A1:A3".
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

/** The engine takes line breaks for spaces, in texts too. So those in texts are hidden from it. */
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
