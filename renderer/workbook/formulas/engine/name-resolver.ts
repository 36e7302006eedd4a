/**
 * Replaces tables and names in formulas by the cells that they stand for, so that a formula's text shows all its
 * inputs.
 */
import { IDefinedNamesService } from "@univerjs/engine-formula";
import { escapeRegExp } from "../../../../shared/index.ts";
import { type CellPosition, parseArea } from "../../../../shared/workbook/index.ts";
import {
  isSeenFromCells,
  qualifyNames,
  readFormulaReferences,
  resolveTableReferences,
  rewriteCode,
  type SheetOwnName,
  sheetNameMatches,
  spellOutNames,
  spellOutSheetNames,
  takeOwnCells,
} from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/index.ts";
import { ownNamesOfSheets } from "../../journal/index.ts";
import { type LazyWorkbook, unitIdOf } from "../../view/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";
import type { SheetKey } from "./formula-runs.ts";
import { tablesOf } from "./workbook-tables.ts";

export interface NameResolver {
  /** Changes whenever a table or name gets another meaning. */
  readonly key: string;
  /**
   * Gives the formula with tables replaced by their cells, and with names whose meaning depends on the cell replaced by
   * that meaning. Ranges of which the formula takes a single cell are replaced by that cell. Other names of the sheet
   * get the sheet's name before them.
   */
  spellOut(formula: string, place: CellPosition): string;
  /** Whether a formula would read other cells of another sheet if its cell stood elsewhere. */
  readsFromPlace(formula: string, spelledOut: string): boolean;
}

interface Name {
  readonly name: string;
  readonly formulaOrRefString: string;
}

const WORD = /[\p{L}_\\][\p{L}\p{N}_.\\?]*/gu;

/** Names with relative references, which mean other cells in other places, and names that use such names. */
function relativeNames(names: readonly Name[]): ReadonlyMap<string, string> {
  const found = new Map<string, string>();
  const usesRelativeName = (meaning: string) =>
    meaning.match(WORD)?.some((word) => found.has(word.toLowerCase())) ?? false;
  let before = -1;
  while (before !== found.size) {
    before = found.size;
    for (const { name, formulaOrRefString: meaning } of names)
      if (before === 0 ? isSeenFromCells(meaning) : usesRelativeName(meaning)) found.set(name.toLowerCase(), meaning);
  }
  return found;
}

interface NamedCells {
  /** Goes up whenever a name gets another meaning. */
  readonly version: number;
  /** The meanings of names with relative references, by names in lower case. */
  readonly relative: ReadonlyMap<string, string>;
  readonly relativeOwn: readonly SheetOwnName[];
  /** The names of areas, in lower case. A formula may take a single cell of these. */
  readonly ranges: ReadonlyMap<string, string>;
}

let last: NamedCells & { readonly names: string } = {
  version: 0,
  names: "",
  relative: new Map(),
  relativeOwn: [],
  ranges: new Map(),
};

/** Called before every calculation. The last answer is kept, since old workbooks have thousands of names. */
function namedCells(ofWorkbook: readonly Name[], own: readonly SheetOwnName[]): NamedCells {
  const names = [
    ...ofWorkbook.map(({ name, formulaOrRefString }) => `${name}=${formulaOrRefString}`),
    ...own.map(({ sheetName, name, formula }) => `${sheetName}!${name}=${formula}`),
  ].join("\n");
  if (names === last.names) return last;
  const areas = ofWorkbook.filter(({ formulaOrRefString }) => parseArea(formulaOrRefString.replace(/^.*!/s, "")));
  last = {
    names,
    version: last.version + 1,
    relative: relativeNames(ofWorkbook),
    relativeOwn: own.filter(({ formula }) => isSeenFromCells(formula)),
    ranges: new Map(areas.map(({ name, formulaOrRefString }) => [name.toLowerCase(), formulaOrRefString])),
  };
  return last;
}

const SIGNED_NAME = /@\s*([\p{L}_\\][\p{L}\p{N}_.\\?]*)(?![\p{L}\p{N}_.\\?(!:[])/gu;

/** Returns a function that gives the resolver of a sheet. It is undefined for sheets of other workbooks. */
export function nameResolverOf(
  { univer }: GridRuntime,
  workbook: LazyWorkbook,
): (sheet: SheetKey) => NameResolver | undefined {
  const { file, editJournal } = workbook;
  const own = ownNamesOfSheets({ file, editJournal });
  const tables = tablesOf({ file, editJournal });
  const { added, renamed } = editJournal.sheets;
  const ofWorkbook = Object.values(
    univer.__getInjector().get(IDefinedNamesService).getDefinedNameMap(unitIdOf(file)) ?? {},
  );
  const { version, relative, relativeOwn, ranges } = namedCells(ofWorkbook, own);
  const tableWords = JSON.stringify(tables);
  const readsTable = new RegExp([String.raw`\[`, ...tables.map(({ name }) => escapeRegExp(name))].join("|"), "i");
  return ({ unitId, sheetId }) => {
    const sheet =
      renamed.get(sheetId) ?? added.get(sheetId)?.name ?? file.sheets.find(({ id }) => id === sheetId)?.name;
    const names = new Map(
      own.flatMap((one) => (one.sheetName === sheet ? [[one.name.toLowerCase(), one.formula] as const] : [])),
    );
    if (unitId !== unitIdOf(file) || sheet === undefined) return undefined;
    const ofSheet = tables.filter(({ sheetName }) => sheetName === sheet);
    const isInTable = (row: number) =>
      ofSheet.some(({ area, headerRows }) => row >= area.startRow + headerRows && row <= area.endRow);
    function spellOutRelative(formula: string, place: CellPosition): string {
      const spelled = relativeOwn.length > 0 ? spellOutSheetNames(formula, relativeOwn, () => false, place) : formula;
      const named = relative.size > 0 ? spellOutNames(spelled, sheet ?? "", [], relative, place) : spelled;
      if (!named.includes("@")) return named;
      return rewriteCode(named, (code) =>
        code.replace(SIGNED_NAME, (signed, name: string) => {
          const range = ranges.get(name.toLowerCase());
          return range === undefined ? signed : `@${range}`;
        }),
      );
    }
    return {
      key: [sheet, ...names.keys(), tableWords, version].join(" "),
      spellOut(formula, place) {
        const { row } = place;
        const own = names.size > 0 ? qualifyNames(formula, sheet, (one) => names.get(one.toLowerCase())) : formula;
        const named = spellOutRelative(own, place);
        const plain =
          tables.length === 0 || !readsTable.test(named)
            ? named
            : resolveTableReferences(named, tables, { sheetName: sheet, ...(isInTable(row) && { row }) });
        return takeOwnCells(plain, place);
      },
      readsFromPlace(formula, spelledOut) {
        const isPlaced =
          /(?<!\[)@/.test(formula) || (relative.size + relativeOwn.length > 0 && formulaUsesName(formula));
        const isElsewhere = (qualifier = sheet) => !sheetNameMatches(qualifier, sheet);
        return isPlaced && readFormulaReferences(spelledOut).some(({ qualifier }) => isElsewhere(qualifier));
      },
    };
  };
}
