/** The matches in a large workbook: those in the cells that the grid has loaded, and those in the rest of the file. */
import { type ICellData, type IObjectMatrixPrimitiveType, IUndoRedoService } from "@univerjs/core";
import {
  FindDirection,
  FindModel,
  FindScope,
  type IFindMatch,
  type IFindMoveParams,
  type IFindQuery,
  type IReplaceAllResult,
} from "@univerjs/find-replace";
import { SetRangeValuesCommand } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { Subject } from "rxjs";
import { groupBy } from "../../../../shared/index.ts";
import { areaContains, type CellArea } from "../../../../shared/workbook/index.ts";
import { cellAt, formatAt, type GridRuntime, scrollCellIntoView } from "../../grid/index.ts";
import { cellKey } from "../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { typedTexts } from "../clipboard/typed-texts.ts";
import {
  buildExtraMatch,
  type CellMatch,
  type ExtraMatch,
  finderOf,
  findInCell,
  inFormulas,
  isCellMatch,
  type PlacedCell,
} from "./matching.ts";
import { explainKeptFormulas, replacedCell } from "./replaced-cell.ts";
import { fileCells, stateOfFile } from "./scan.ts";
import { cellsWithFormulaText } from "./shared-formulas.ts";

export interface FindDeps {
  readonly runtime: GridRuntime;
  readonly lazyWorkbookRef: Ref<LazyWorkbook>;
}

type Place = readonly [sheet: number, first: number, second: number];

/** The number of matches through which people can step. Replacing all isn't limited by it. */
const MAX_LISTED = 20_000;

function compare(a: Place, b: Place): number {
  return a[0] - b[0] || a[1] - b[1] || a[2] - b[2];
}

const keyOf = ({ range: { subUnitId, range } }: CellMatch) =>
  `${subUnitId} ${cellKey(range.startRow, range.startColumn)}`;

/** The selected cells, if there are several: a search of the sheet is then limited to them. */
export function severalSelected(sheet: FWorksheet | undefined): CellArea[] {
  const selected = sheet?.getSelection()?.getActiveRangeList() ?? [];
  const areSeveral = selected.some((range) => !range.isMerged() && range.getWidth() * range.getHeight() > 1);
  return areSeveral ? selected.map((range) => range.getRange()) : [];
}

export class ExtendedFindModel extends FindModel {
  readonly unitId: string;
  readonly matchesUpdate$ = new Subject<IFindMatch[]>();
  readonly activelyChangingMatch$ = new Subject<IFindMatch>();
  /** Whether there are more matches than are listed. */
  truncated = false;
  private extras: ExtraMatch[] = [];
  private limit = MAX_LISTED;
  private matches: CellMatch[] = [];
  private alive = true;
  private scannedState = "";
  private scanning: Promise<void> = Promise.resolve();
  private readonly within: readonly CellArea[];
  private readonly sheetId: string | undefined;

  constructor(
    private readonly wrapped: FindModel,
    private readonly state: LazyWorkbook,
    private readonly query: IFindQuery,
    private readonly deps: FindDeps,
    private readonly isLiveGeneration: () => boolean,
  ) {
    super();
    this.unitId = wrapped.unitId;
    const sheet = this.workbook()?.getActiveSheet();
    this.sheetId = query.findScope === FindScope.UNIT ? undefined : sheet?.getSheetId();
    this.within = this.sheetId ? severalSelected(sheet) : [];
    const subscription = wrapped.matchesUpdate$.subscribe(() => this.update());
    this.disposeWithMe(() => subscription.unsubscribe());
    this.merge();
    this.update();
  }

  override dispose(): void {
    this.alive = false;
    super.dispose();
    this.matchesUpdate$.complete();
    this.activelyChangingMatch$.complete();
  }

  /** Resolves when the whole file has been searched. */
  searched(): Promise<void> {
    return this.scanning;
  }

  getMatches(): IFindMatch[] {
    return this.matches;
  }

  moveToNextMatch(options?: IFindMoveParams): IFindMatch | null {
    return this.moveThroughMatches("next", options);
  }

  moveToPreviousMatch(options?: IFindMoveParams): IFindMatch | null {
    return this.moveThroughMatches("previous", options);
  }

  focusSelection(): void {
    const match = this.matchAt(this.referencePosition());
    if (match) this.focusMatch(match);
  }

  /** Replaces the match at the active cell, and moves to the next one. */
  async replace(replacement: string): Promise<boolean> {
    const match = this.matchAt(this.referencePosition());
    const done = match?.replaceable === true && (await this.write([match], replacement)) === 1;
    const next = this.isCurrent() ? this.moveThroughMatches("next") : null;
    if (next) this.activelyChangingMatch$.next(next);
    return done;
  }

  async replaceAll(replacement: string): Promise<IReplaceAllResult> {
    await this.searched();
    if (this.truncated) {
      this.limit = Number.POSITIVE_INFINITY;
      this.scanning = this.scan(this.scannedState);
      await this.searched();
    }
    if (!this.isCurrent()) return { success: 0, failure: 0 };
    const wanted = this.matches.filter(({ replaceable }) => replaceable);
    const success = await this.write(wanted, replacement);
    return { success, failure: wanted.length - success };
  }

  private isCurrent(): boolean {
    const { lazyWorkbookRef } = this.deps;
    return this.alive && this.isLiveGeneration() && !this.state.disposed && lazyWorkbookRef.current === this.state;
  }

  private workbook(): FWorkbook | undefined {
    const workbook = this.deps.runtime.api.getActiveWorkbook();
    return workbook?.getId() === this.unitId ? workbook : undefined;
  }

  private update(): void {
    const state = stateOfFile(this.state);
    if (this.isCurrent() && state !== this.scannedState) {
      this.scannedState = state;
      this.scanning = this.scan(state).catch((error: unknown) => console.warn("[xlsx] find failed", error));
    }
    this.emit();
  }

  private emit(): void {
    if (!this.isCurrent()) return;
    const hadNone = this.matches.length === 0;
    this.merge();
    this.matchesUpdate$.next(this.matches);
    if (!hadNone || this.matches.length === 0) return;
    // The panel moves to the first match only at the start of a search, when these matches weren't known yet.
    const first = this.moveThroughMatches("next");
    if (first) this.activelyChangingMatch$.next(first);
  }

  private async scan(state: string): Promise<void> {
    const found: ExtraMatch[] = [];
    const isWanted = () => this.isCurrent() && this.scannedState === state;
    const formulas = inFormulas(this.query);
    const find = finderOf(this.query);
    const date1904 = this.state.file.date1904 === true;
    this.truncated = false;
    this.extras = found;
    for (const { id } of this.state.file.sheets) {
      if (this.sheetId ? id !== this.sheetId : this.workbook()?.getSheetBySheetId(id)?.isSheetHidden()) continue;
      for await (const cells of fileCells(this.state, id)) {
        if (!isWanted()) return;
        const before = found.length;
        for (const cell of cells) {
          if (this.within.length > 0 && !this.within.some((area) => areaContains(area, cell.row, cell.column)))
            continue;
          const { value, formula } = cell;
          const format = this.formatOf(id, cell);
          const answer = findInCell({ value, formula, format, date1904 }, find, this.query);
          if (answer) found.push({ ...buildExtraMatch(this.unitId, id, cell, formulas), ...answer });
          if (found.length >= this.limit) this.truncated = true;
          if (this.truncated) break;
        }
        if (found.length > before) this.emit();
        if (this.truncated) return;
      }
    }
  }

  /**
   * Joins both kinds of matches. Cells that were edited since are in the grid, so the file's matches there are dropped.
   */
  private merge(): void {
    const { cells, sheets } = this.state.editJournal;
    const matches = new Map<string, CellMatch>();
    for (const match of this.wrapped.getMatches()) if (isCellMatch(match)) matches.set(keyOf(match), match);
    for (const match of this.extras) {
      const { subUnitId, range } = match.range;
      const edit = cells.get(subUnitId)?.get(cellKey(range.startRow, range.startColumn));
      if (!edit?.hasValue && !sheets.removed.has(subUnitId)) matches.set(keyOf(match), match);
    }
    const order = this.placeOrder();
    this.matches = [...matches.values()]
      .map((match) => [order(match.range.subUnitId, match.range.range), match] as const)
      .sort(([a], [b]) => compare(a, b))
      .map(([, match]) => match);
  }

  /** Returns the order of matches: by sheets, and within a sheet by rows or columns, as chosen in the panel. */
  private placeOrder(): (sheetId: string, cell: { startRow: number; startColumn: number }) => Place {
    const sheets = new Map(
      this.workbook()
        ?.getSheets()
        .map((sheet, at) => [sheet.getSheetId(), at]),
    );
    const byColumn = this.query.findDirection === FindDirection.COLUMN;
    return (sheetId, { startRow, startColumn }) => {
      const sheet = sheets.get(sheetId) ?? Number.MAX_SAFE_INTEGER;
      return byColumn ? [sheet, startColumn, startRow] : [sheet, startRow, startColumn];
    };
  }

  private referencePosition(): Place | undefined {
    const workbook = this.workbook();
    const range = workbook?.getActiveRange()?.getRange();
    return workbook && range && this.placeOrder()(workbook.getActiveSheet().getSheetId(), range);
  }

  private placeOf(order: ReturnType<ExtendedFindModel["placeOrder"]>, { range }: CellMatch): Place {
    return order(range.subUnitId, range.range);
  }

  private matchAt(place: Place | undefined): CellMatch | undefined {
    const order = this.placeOrder();
    return place && this.matches.find((match) => compare(this.placeOf(order, match), place) === 0);
  }

  /** Moves to the next or previous match from the active cell, among matches of both kinds. */
  private moveThroughMatches(
    direction: "next" | "previous",
    { loop = true, noFocus, stayIfOnMatch, ignoreSelection }: IFindMoveParams = {},
  ): CellMatch | null {
    const from = ignoreSelection ? undefined : this.referencePosition();
    const order = this.placeOrder();
    const beyond = (match: CellMatch) => from !== undefined && compare(this.placeOf(order, match), from);
    const neighbor =
      direction === "next"
        ? this.matches.find((match) => Number(beyond(match)) > 0)
        : this.matches.findLast((match) => Number(beyond(match)) < 0);
    const first = direction === "next" ? this.matches[0] : this.matches.at(-1);
    const staying = stayIfOnMatch ? this.matchAt(from) : undefined;
    const match = staying ?? neighbor ?? (loop || !from ? first : undefined);
    if (match && !noFocus) this.focusMatch(match);
    return match ?? null;
  }

  /** Selects a match and scrolls to it. Its cells are loaded once they are in sight. */
  private focusMatch({ range: { subUnitId, range } }: CellMatch): void {
    const workbook = this.workbook();
    const sheet = workbook?.getSheetBySheetId(subUnitId);
    if (!workbook || !sheet || !this.isCurrent()) return;
    try {
      if (workbook.getActiveSheet().getSheetId() !== subUnitId) workbook.setActiveSheet(sheet);
      sheet.setActiveRange(cellAt(sheet, range.startRow, range.startColumn));
      scrollCellIntoView(sheet, range.startRow, range.startColumn).catch(() => {});
    } catch {
      // The cell was removed with its row or sheet.
    }
  }

  /** Replaces matches in a single undo step, and returns how many could be replaced. */
  private async write(matches: readonly CellMatch[], replacement: string): Promise<number> {
    const { api, univer } = this.deps.runtime;
    const batch = univer.__getInjector().get(IUndoRedoService).__tempBatchingUndoRedo(this.unitId);
    const read = typedTexts(this.deps);
    const kept: string[] = [];
    let written = 0;
    try {
      for (const [subUnitId, onSheet] of groupBy(matches, ({ range }) => range.subUnitId)) {
        const value: IObjectMatrixPrimitiveType<ICellData> = {};
        let count = 0;
        for (const match of onSheet) {
          const { startRow, startColumn } = match.range.range;
          const cell = this.replacedCell(match, replacement, read, (formula) => kept.push(formula));
          if (!cell) continue;
          value[startRow] = { ...value[startRow], [startColumn]: cell };
          count++;
        }
        const params = { unitId: this.unitId, subUnitId, value };
        if (count > 0 && api.syncExecuteCommand(SetRangeValuesCommand.id, params)) written += count;
      }
    } finally {
      batch.dispose();
    }
    explainKeptFormulas(kept);
    return written;
  }

  private replacedCell(
    match: CellMatch,
    replacement: string,
    read: ReturnType<typeof typedTexts>,
    keep: (formula: string) => void,
  ) {
    const { subUnitId, range } = match.range;
    const sheet = this.workbook()?.getSheetBySheetId(subUnitId)?.getSheet();
    const inGrid = sheet && cellsWithFormulaText(this.deps.runtime, sheet)(range.startRow, range.startColumn);
    const format = this.formatOf(subUnitId, {
      row: range.startRow,
      column: range.startColumn,
      styleIndex: match.styleIndex,
    });
    const date1904 = this.state.file.date1904 === true;
    return replacedCell(match, { inGrid, format, date1904 }, this.query, replacement, read, keep);
  }

  /** The number format of a cell: the grid's if the cell is loaded, and otherwise the file's. */
  private formatOf(
    sheetId: string,
    { row, column, styleIndex }: Pick<PlacedCell, "row" | "column" | "styleIndex">,
  ): string | undefined {
    const sheet = this.workbook()?.getSheetBySheetId(sheetId)?.getSheet();
    return (
      (sheet && formatAt(sheet, row, column)) ??
      this.state.editJournal.cells.get(sheetId)?.get(cellKey(row, column))?.style?.numberFormat ??
      this.state.file.styles[styleIndex ?? 0]?.numberFormat
    );
  }
}
