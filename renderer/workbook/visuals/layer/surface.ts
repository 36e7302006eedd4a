/** Finds the positions at which the grid draws its cells, so that objects can be placed over them. */
import { BooleanNumber } from "@univerjs/core";
import { type IRender, IRenderManagerService, SHEET_VIEWPORT_KEY } from "@univerjs/engine-render";
import { SheetSkeletonManagerService } from "@univerjs/sheets-ui";
import type { GridRuntime } from "../../grid/index.ts";
import type { Box, SheetLines } from "./placement.ts";

/**
 * A part of the grid. Frozen rows and columns divide it into up to four. The sizes are in CSS pixels, relative to the
 * grid's element.
 */
export interface Pane {
  readonly key: string;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** The position of the sheet's first cell relative to the pane. */
  readonly originX: number;
  readonly originY: number;
}

export interface Surface {
  /** The element that contains the grid's canvas. */
  readonly element: HTMLElement;
  readonly canvas: HTMLElement;
  readonly sheetId: string;
  readonly zoom: number;
  /** Whether the canvas is mirrored. Objects have to be mirrored as well. */
  readonly isMirrored: boolean;
  readonly lines: SheetLines;
  readonly panes: readonly Pane[];
}

const PANES = [
  SHEET_VIEWPORT_KEY.VIEW_MAIN,
  SHEET_VIEWPORT_KEY.VIEW_MAIN_TOP,
  SHEET_VIEWPORT_KEY.VIEW_MAIN_LEFT,
  SHEET_VIEWPORT_KEY.VIEW_MAIN_LEFT_TOP,
] as const;

function renderOf({ api, univer }: GridRuntime) {
  const unitId = api.getActiveWorkbook()?.getId();
  return unitId === undefined
    ? undefined
    : (univer.__getInjector().get(IRenderManagerService).getRenderById(unitId) ?? undefined);
}

export function readSurface(runtime: GridRuntime): Surface | undefined {
  const render = renderOf(runtime);
  const param = render?.with(SheetSkeletonManagerService).getCurrentParam();
  const canvas = render?.engine.getCanvasElement();
  const element = canvas?.parentElement;
  if (!render || !param || !canvas || !element) return undefined;
  const { skeleton, sheetId } = param;
  const { scene } = render;
  const zoom = scene.scaleX;
  const panes = PANES.flatMap((key): Pane[] => {
    const viewport = scene.getViewport(key);
    if (!viewport?.shouldIntoRender()) return [];
    const { left, top, viewportScrollX, viewportScrollY } = viewport;
    return [
      {
        key,
        left,
        top,
        width: viewport.width ?? 0,
        height: viewport.height ?? 0,
        originX: (skeleton.rowHeaderWidthAndMarginLeft - viewportScrollX) * zoom - left,
        originY: (skeleton.columnHeaderHeightAndMarginTop - viewportScrollY) * zoom - top,
      },
    ];
  });
  const lines = { rows: skeleton.rowHeightAccumulation, columns: skeleton.columnWidthAccumulation };
  const isMirrored = skeleton.worksheet.isRightToLeft() === BooleanNumber.TRUE;
  return { element, canvas, sheetId, zoom, isMirrored, lines, panes };
}

/** The width of the grid's scroll bars, which cover the last visible cells. */
const SCROLL_BAR = 12;

/** The visible part of the sheet in its own pixels, without frozen rows and columns. */
export function seenOf({ panes, zoom }: Surface): Box | undefined {
  const pane = panes.find(({ key }) => key === SHEET_VIEWPORT_KEY.VIEW_MAIN);
  return (
    pane && {
      left: -pane.originX / zoom,
      top: -pane.originY / zoom,
      width: (pane.width - SCROLL_BAR) / zoom,
      height: (pane.height - SCROLL_BAR) / zoom,
    }
  );
}

function isSameSurface(one: Surface, other: Surface): boolean {
  return (
    one.canvas === other.canvas &&
    one.sheetId === other.sheetId &&
    one.zoom === other.zoom &&
    one.isMirrored === other.isMirrored &&
    one.lines.rows === other.lines.rows &&
    one.lines.columns === other.lines.columns &&
    one.panes.length === other.panes.length &&
    one.panes.every((pane, at) => {
      const twin = other.panes[at];
      return (
        pane.key === twin?.key &&
        pane.left === twin.left &&
        pane.top === twin.top &&
        pane.width === twin.width &&
        pane.height === twin.height &&
        pane.originX === twin.originX &&
        pane.originY === twin.originY
      );
    })
  );
}

/** Calls `onChange` after each change of position, zoom or size, in the same frame in which the grid is drawn. */
export function followSurface(runtime: GridRuntime, onChange: (surface: Surface | undefined) => void): void {
  const renders = runtime.univer.__getInjector().get(IRenderManagerService);
  let shown: Surface | undefined;
  function look(): void {
    const next = readSurface(runtime);
    if (next === shown || (next && shown && isSameSurface(next, shown))) return;
    shown = next;
    onChange(next);
  }
  const follow = ({ engine }: IRender) => engine.endFrame$.subscribe(look);
  for (const render of renders.getRenderAll().values()) follow(render);
  renders.created$.subscribe(follow);
  renders.disposed$.subscribe(() => requestAnimationFrame(look));
}
