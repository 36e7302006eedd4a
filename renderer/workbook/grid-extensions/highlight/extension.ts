/**
 * Highlights the row and the column of the active cell. The highlight is drawn into the grid's canvas, below its
 * selection.
 */
import type { IRange, IScale } from "@univerjs/core";
import {
  type IDrawInfo,
  SheetExtension,
  SpreadsheetExtensionRegistry,
  type SpreadsheetSkeleton,
  type UniverRenderingContext,
} from "@univerjs/engine-render";
import { crossHighlightBands } from "./bands.ts";

export type HighlightTheme = "light" | "dark";

export interface CrossHighlightState {
  readonly visible: boolean;
  readonly workbookId: string;
  readonly sheetId: string;
  readonly row: number;
  readonly column: number;
  readonly theme: HighlightTheme;
}

export const hiddenCross = (theme: HighlightTheme): CrossHighlightState => ({
  visible: false,
  workbookId: "",
  sheetId: "",
  row: -1,
  column: -1,
  theme,
});

/** The state of the highlight. There is one for the whole page. */
export const crossHighlight: { state: CrossHighlightState } = { state: hiddenCross("light") };

const COLORS = {
  light: { fill: "rgba(20, 118, 255, 0.08)", line: "rgba(20, 118, 255, 0.35)" },
  dark: { fill: "rgba(96, 165, 250, 0.16)", line: "rgba(96, 165, 250, 0.5)" },
} as const;

class CrossHighlightExtension extends SheetExtension {
  override uKey = "QuorvelCrossHighlightExtension";
  override Z_INDEX = 22;

  override draw(
    ctx: UniverRenderingContext,
    _parentScale: IScale,
    skeleton: SpreadsheetSkeleton,
    _changed?: IRange[],
    drawn?: IDrawInfo,
  ): void {
    const { visible, workbookId, sheetId, row, column, theme } = crossHighlight.state;
    if (!visible || ctx.__mode === "printing") return;
    const { worksheet, rowColumnSegment } = skeleton;
    if (worksheet?.getSheetId() !== sheetId || worksheet.getUnitId() !== workbookId) return;
    const bands = crossHighlightBands(row, column, drawn?.viewRanges ?? [rowColumnSegment], (cellRow, cellColumn) =>
      skeleton.getNoMergeCellWithCoordByIndex(cellRow, cellColumn, false),
    );
    if (bands.length === 0) return;
    const { scaleX, scaleY } = ctx.getScale();
    ctx.save();
    ctx.fillStyle = COLORS[theme].fill;
    for (const { left, top, width, height } of bands) ctx.fillRect(left, top, width, height);
    ctx.strokeStyle = COLORS[theme].line;
    ctx.lineWidth = 1 / Math.max(scaleX, scaleY, 1);
    ctx.beginPath();
    for (const { key, left, top, width, height } of bands) {
      const [right, bottom] = [left + width, top + height];
      if (key === "row") ctx.moveTo(left, bottom);
      else ctx.moveTo(right, top);
      ctx.lineTo(right, bottom);
    }
    ctx.stroke();
    ctx.restore();
  }
}

// The canvas of each sheet includes the extensions that are registered when it is created.
SpreadsheetExtensionRegistry.add(CrossHighlightExtension);
