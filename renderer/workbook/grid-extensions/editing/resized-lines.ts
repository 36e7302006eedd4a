import type { Workbook } from "@univerjs/core";
import {
  type IPointerEvent,
  type IRenderContext,
  type Rect,
  SHEET_VIEWPORT_KEY,
  type SpreadsheetSkeleton,
} from "@univerjs/engine-render";
import { HeaderResizeRenderController, type SheetSkeletonManagerService } from "@univerjs/sheets-ui";

type Point = Pick<IPointerEvent, "offsetX" | "offsetY">;

/** The grid's number for the row headings. The column headings have 1. */
const ROWS = 0;
type HeadingType = typeof ROWS | 1;

interface Resizer {
  _context: IRenderContext<Workbook>;
  readonly _sheetSkeletonManagerService: SheetSkeletonManagerService;
  readonly _rowResizeRect: Rect | null;
  readonly _columnResizeRect: Rect | null;
  /** The line that is drawn while people drag a border. */
  readonly _resizeHelperShape: Rect | null;
  _currentRow: number;
  _currentColumn: number;
  _startOffsetX: number;
  _startOffsetY: number;
  _initialHover(type: HeadingType): void;
  _initialHoverResize(type: HeadingType): void;
}

/** Half the width of the line that is drawn while people drag a border. */
const HALF_LINE = 2;

/** The distance from a border at which it can be dragged, in pixels of the screen. */
const REACH = 6;

const endOf = (skeleton: SpreadsheetSkeleton, type: HeadingType, line: number): number =>
  type === ROWS ? skeleton.getOffsetByRow(line) : skeleton.getOffsetByColumn(line);

/** The last frozen row or column, its end, and how far the rows or columns behind it are scrolled. */
function freezeOf({ _context, _sheetSkeletonManagerService }: Resizer, type: HeadingType) {
  const skeleton = _sheetSkeletonManagerService.getCurrentParam()?.skeleton;
  const main = _context.scene.getViewport(SHEET_VIEWPORT_KEY.VIEW_MAIN);
  const { startRow, startColumn, xSplit, ySplit } = _context.unit.getActiveSheet().getFreeze();
  const [first, split] = type === ROWS ? [startRow, ySplit] : [startColumn, xSplit];
  if (!skeleton || !main || split <= 0) return undefined;
  const scrolled = type === ROWS ? main.viewportScrollY : main.viewportScrollX;
  return { last: first - 1, end: endOf(skeleton, type, first - 1), scrolled };
}

/**
 * Right behind the frozen rows or columns, people drag the border of the last one, whatever is scrolled to that place.
 */
function hoverOver(resizer: Resizer, type: HeadingType, hover: (at: Point) => void, { offsetX, offsetY }: Point): void {
  const freeze = freezeOf(resizer, type);
  const { scaleX, scaleY } = resizer._context.scene.getAncestorScale();
  const [at, scale] = type === ROWS ? [offsetY, scaleY] : [offsetX, scaleX];
  const behind = freeze ? at - freeze.end * scale : -1;
  if (!freeze || behind < 0 || behind > REACH) {
    hover({ offsetX, offsetY });
    return;
  }
  const before = freeze.end * scale - 1;
  hover(type === ROWS ? { offsetX, offsetY: before } : { offsetX: before, offsetY });
  // The handle is drawn in the scrolled part of the sheet, so its position has to include the scrolling.
  const handle = type === ROWS ? resizer._rowResizeRect : resizer._columnResizeRect;
  if (type === ROWS) handle?.transformByState({ top: handle.top + freeze.scrolled });
  else handle?.transformByState({ left: handle.left + freeze.scrolled });
}

/**
 * Corrects the helper line when the border of a frozen row or column is dragged into the scrolled part of the sheet.
 */
function showBehindFreeze(resizer: Resizer, type: HeadingType): void {
  const freeze = freezeOf(resizer, type);
  const line = resizer._resizeHelperShape;
  if (!freeze || !line || resizer[type === ROWS ? "_currentRow" : "_currentColumn"] > freeze.last) return;
  const { transformByState: place } = line;
  const seen = (at: number) => (at > freeze.end ? at + freeze.scrolled : at);
  line.transformByState = ({ left, top, ...state }) =>
    place.call(line, {
      ...state,
      ...(left !== undefined && { left: seen(left) }),
      ...(top !== undefined && { top: seen(top) }),
    });
}

let isPatched = false;

/**
 * Makes a row or column exactly as large as people drag it. The grid subtracts half of the helper line, so that each
 * size came out too small, and even a click changed it. It also looks for the borders of frozen rows and columns at
 * scrolled positions.
 */
export function patchResizedLines(): void {
  if (isPatched) return;
  isPatched = true;
  const resizer = HeaderResizeRenderController.prototype as unknown as Resizer;
  const { _initialHover: hover, _initialHoverResize: listen } = resizer;
  resizer._initialHover = function findWherePointed(this: Resizer, type) {
    const { _context } = this;
    // The grid uses the viewport of the cells. If that is undefined, it uses the viewport under the pointer.
    const scene = Object.create(_context.scene, { getViewport: { value: () => undefined } });
    const get = (name: string) => {
      const heading = _context.components.get(name);
      const listenTo = (hover: (at: Point) => void) =>
        heading?.onPointerMove$.subscribeEvent((at) => hoverOver(this, type, hover, at));
      return heading && { onPointerMove$: { subscribeEvent: listenTo }, onPointerLeave$: heading.onPointerLeave$ };
    };
    this._context = Object.create(_context, { scene: { value: scene }, components: { value: { get } } });
    hover.call(this, type);
    this._context = _context;
  };
  resizer._initialHoverResize = function measureFromPress(this: Resizer, type) {
    const handle = type === ROWS ? this._rowResizeRect : this._columnResizeRect;
    listen.call(this, type);
    handle?.onPointerDown$.subscribeEvent(() => {
      const { scaleX, scaleY } = this._context.scene.getAncestorScale();
      const taken = HALF_LINE / Math.max(scaleX, scaleY);
      this._startOffsetX -= taken;
      this._startOffsetY -= taken;
      showBehindFreeze(this, type);
    });
  };
}
