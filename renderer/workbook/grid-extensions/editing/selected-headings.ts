import { type EventState, RANGE_TYPE, type Workbook } from "@univerjs/core";
import {
  type IMouseEvent,
  type IPointerEvent,
  type IRenderContext,
  ScrollTimerType,
  type Spreadsheet,
  type SpreadsheetHeader,
  type Viewport,
} from "@univerjs/engine-render";
import type { WorkbookSelectionModel } from "@univerjs/sheets";
import {
  BaseSelectionRenderService,
  checkInHeaderRanges,
  getCoordByOffset,
  HeaderMoveRenderController,
  SheetSelectionRenderService,
  type SheetSkeletonManagerService,
} from "@univerjs/sheets-ui";

type Press = IPointerEvent | IMouseEvent;

interface SheetParts {
  readonly spreadsheet: Spreadsheet;
  readonly spreadsheetRowHeader: SpreadsheetHeader;
  readonly spreadsheetColumnHeader: SpreadsheetHeader;
}

interface SelectionRenderer {
  readonly _context: IRenderContext<Workbook>;
  readonly _workbookSelections: WorkbookSelectionModel;
  readonly _sheetSkeletonManagerService: SheetSkeletonManagerService;
  isSelectionDisabled(): boolean;
  inRefSelectionMode(): boolean;
  _getActiveViewport(press: Press): Viewport;
  _initEventListeners(sheet: SheetParts): void;
  _onPointerDown(press: Press, zIndex: number, type: RANGE_TYPE, viewport: Viewport, scroll: ScrollTimerType): void;
}

let isPatched = false;

/**
 * A press on the heading of a selected row or column starts a new selection. The grid would start moving the selected
 * rows, so people who drag to select more would move them unintentionally.
 */
export function patchSelectedHeadings(): void {
  if (isPatched) return;
  isPatched = true;
  (HeaderMoveRenderController.prototype as unknown as { _initialRowOrColumn(): void })._initialRowOrColumn = () => {};

  // Selections made by commands have no type. The grid would keep the previous type, and draw the headings of whole
  // rows.
  const { resetSelectionsByModelData: show } = BaseSelectionRenderService.prototype;
  BaseSelectionRenderService.prototype.resetSelectionsByModelData = function (selections) {
    const typed = selections.map(({ range, ...selection }) => ({
      ...selection,
      range: { ...range, rangeType: range.rangeType ?? RANGE_TYPE.NORMAL },
    }));
    show.call(this, typed);
  };

  const renderer = SheetSelectionRenderService.prototype as unknown as SelectionRenderer;
  const { _initEventListeners: listen } = renderer;
  renderer._initEventListeners = function listenFirst(this: SelectionRenderer, sheet) {
    const startSelection = (type: RANGE_TYPE.ROW | RANGE_TYPE.COLUMN) => (press: Press, state: EventState) => {
      const skeleton = this._sheetSkeletonManagerService.getCurrentSkeleton();
      if (!skeleton || press.button === 2 || this.isSelectionDisabled() || this.inRefSelectionMode()) return;
      const { row, column } = getCoordByOffset(press.offsetX, press.offsetY, this._context.scene, skeleton);
      const isRow = type === RANGE_TYPE.ROW;
      if (!checkInHeaderRanges([...this._workbookSelections.getCurrentSelections()], isRow ? row : column, type))
        return;
      const scroll = isRow ? ScrollTimerType.Y : ScrollTimerType.X;
      this._onPointerDown(press, sheet.spreadsheet.zIndex + 1, type, this._getActiveViewport(press), scroll);
      state.stopPropagation();
    };
    sheet.spreadsheetRowHeader.onPointerDown$.subscribeEvent(startSelection(RANGE_TYPE.ROW));
    sheet.spreadsheetColumnHeader.onPointerDown$.subscribeEvent(startSelection(RANGE_TYPE.COLUMN));
    listen.call(this, sheet);
  };
}
