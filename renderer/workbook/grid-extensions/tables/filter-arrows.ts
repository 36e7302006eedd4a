import {
  CommandType,
  type Ctor,
  ICommandService,
  IContextService,
  type IDisposable,
  InterceptorEffectEnum,
  type IRange,
} from "@univerjs/core";
import { IRenderManagerService } from "@univerjs/engine-render";
import { INTERCEPTOR_POINT, SheetInterceptorService } from "@univerjs/sheets";
import { getOrCreate } from "../../../../shared/index.ts";
import { filterAreaOf, filterColumnsOfTable, OPEN_PANEL, tablesWithHeadings } from "../../features/index.ts";
import { type Disposer, type GridRuntime, inReverse, whenSheetsStart, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { type FilterArrowClick, shownTable } from "./resting-filters.ts";

interface FilterArrow extends IDisposable {
  onPointerDown(event: { readonly button: number }): void;
  readonly _filterParams: FilterArrowClick;
}

interface DrawnFilter {
  readonly unitId: string;
  readonly worksheetId: string;
  readonly range: IRange;
  readonly filterModel: { getFilterColumn(column: number): unknown };
}

/** The grid's private drawing of filter buttons. */
interface FilterDrawing {
  readonly _currentRenderParams: DrawnFilter | null;
  _filterButtonShapes: FilterArrow[];
  _interceptCellContent(unitId: string, sheetId: string, range: IRange): void;
  _refreshRendering(drawn: DrawnFilter): void;
  _renderRange(): void;
  _renderButtons(drawn: DrawnFilter): void;
}

interface TableArrows {
  readonly name: string;
  readonly range: IRange;
  /** The columns with criteria. */
  readonly filteredColumns: readonly number[];
}

const isFilterDrawing = (module: unknown): module is Ctor<FilterDrawing> =>
  typeof module === "function" && "_renderButtons" in (module.prototype ?? {});

/**
 * Draws filter arrows for all tables of a sheet. The grid has only one filter for each sheet, and only draws its
 * arrows.
 */
export function drawArrowsOfTables(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const [commands, contexts] = [injector.get(ICommandService), injector.get(IContextService)];

  function drawAlso(
    drawing: FilterDrawing,
    draw: (drawn: DrawnFilter) => void,
    drawn: DrawnFilter,
    table: string,
  ): void {
    const { _filterButtonShapes: shapes } = drawing;
    drawing._filterButtonShapes = [];
    draw(drawn);
    for (const arrow of drawing._filterButtonShapes) {
      const { unitId, subUnitId, col } = arrow._filterParams;
      const press: FilterArrowClick = { unitId, subUnitId, col, table };
      arrow.onPointerDown = ({ button }) => {
        if (button === 2 || contexts.getContextValue("FILTER_PANEL_OPENED")) return;
        // The panel opens after a delay, as with the grid's own arrows, or the same click would close it again.
        setTimeout(() => void commands.executeCommand(OPEN_PANEL, press), 200);
      };
    }
    drawing._filterButtonShapes = [...shapes, ...drawing._filterButtonShapes];
  }

  /** The arrows of tables that don't have the grid's filter. Undefined once the workbook is closed. */
  function arrowsBeside({
    unitId,
    worksheetId,
  }: Pick<DrawnFilter, "unitId" | "worksheetId">): TableArrows[] | undefined {
    const state = lazyWorkbookRef.current;
    const sheet = runtime.api.getWorkbook(unitId)?.getSheetBySheetId(worksheetId);
    if (!state || !sheet) return undefined;
    const shown = shownTable(state, sheet);
    const others = shown ? tablesWithHeadings(state, sheet).filter(({ name }) => name !== shown.name) : [];
    return others.map((table) => {
      const range = filterAreaOf(table);
      const filteredColumns = filterColumnsOfTable(state, worksheetId, table).map(
        ({ colId }) => range.startColumn + colId,
      );
      return { name: table.name, range, filteredColumns };
    });
  }

  /** The areas with arrows in their first rows, by workbook and sheet. */
  const filtered = new Map<string, readonly IRange[]>();

  function isBesideArrow(unitId: string, worksheetId: string, row: number, column: number): boolean {
    const areas = getOrCreate(filtered, `${unitId} ${worksheetId}`, () => {
      const filter = runtime.api.getWorkbook(unitId)?.getSheetBySheetId(worksheetId)?.getFilter();
      const tables = filter ? arrowsBeside({ unitId, worksheetId }) : undefined;
      return filter ? [filter.getRange().getRange(), ...(tables ?? []).map(({ range }) => range)] : [];
    });
    return areas.some(
      ({ startRow, startColumn, endColumn }) => row === startRow && column >= startColumn && column <= endColumn,
    );
  }

  function teach({ prototype }: Ctor<FilterDrawing>): void {
    const own = prototype._renderButtons;
    prototype._interceptCellContent = () => {};
    // The grid draws a frame around filtered cells. It looks like a selection, and only one of several tables would
    // have it.
    prototype._renderRange = () => {};
    prototype._renderButtons = function (drawn: DrawnFilter) {
      filtered.clear();
      own.call(this, drawn);
      const tables = arrowsBeside(drawn);
      for (const { name, range, filteredColumns } of tables ?? []) {
        const filterModel = { getFilterColumn: (column: number) => filteredColumns.includes(column) || null };
        drawAlso(this, own.bind(this), { ...drawn, range, filterModel }, name);
      }
      // A table may be added or removed after its filter, in the same step, so the arrows are drawn when the step is
      // complete.
      setTimeout(() => {
        const now = this._currentRenderParams === drawn ? arrowsBeside(drawn) : undefined;
        if (now && JSON.stringify(now) !== JSON.stringify(tables)) this._refreshRendering(drawn);
      });
    };
  }

  return inReverse([
    wrapMethod(injector.get(IRenderManagerService), "registerRenderModule", (own) => (type, module) => {
      for (const part of [module].flat()) if (isFilterDrawing(part)) teach(part);
      return own(type, module);
    }),
    whenSheetsStart(runtime, () => {
      const changes = commands.onCommandExecuted(({ type }) => {
        if (type === CommandType.MUTATION) filtered.clear();
      });
      return inReverse([() => changes.dispose(), leaveRoomForArrows(runtime, isBesideArrow)]);
    }),
  ]);
}

const ARROW_WIDTH = 16;

/**
 * Reserves room for the arrows when headings are wrapped. The grid does this only while the arrows are shown. So a row
 * that was fitted while another sheet was shown, or while the arrows were redrawn, was too low for its headings.
 */
function leaveRoomForArrows(
  { univer }: GridRuntime,
  isBesideArrow: (unitId: string, sheetId: string, row: number, column: number) => boolean,
): Disposer {
  const interceptors = univer.__getInjector().get(SheetInterceptorService);
  const interceptor = interceptors.intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
    id: "quorvel-room-for-arrows",
    effect: InterceptorEffectEnum.Style,
    priority: 10,
    handler(cell, { unitId, subUnitId, row, col }, next) {
      if (!cell || !isBesideArrow(unitId, subUnitId, row, col)) return next(cell);
      return next({ ...cell, fontRenderExtension: { ...cell.fontRenderExtension, rightOffset: ARROW_WIDTH } });
    },
  });
  return () => interceptor.dispose();
}
