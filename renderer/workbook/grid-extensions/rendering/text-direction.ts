/** Aligns texts that run from right to left at the right, and lets them overflow to the left. Errors are centred. */
import { CellValueType, HorizontalAlign, type ICellData } from "@univerjs/core";
import { Documents, SpreadsheetSkeleton, Text } from "@univerjs/engine-render";
import { isErrorText } from "../../formulas/index.ts";
import { runsRightToLeft } from "./direction.ts";
import { mirroredAlignment } from "./mirrored-sheets.ts";

interface CellLayout {
  horizontalAlign?: HorizontalAlign;
  readonly vertexAngle?: number;
  readonly centerAngle?: number;
  readonly cellData?: ICellData | null;
}

const isRotated = ({ vertexAngle, centerAngle }: CellLayout) => Boolean(vertexAngle || centerAngle);

/** The visible alignment of a cell without its own. The grid aligns all other cells correctly. */
function alignmentOf({ cellData }: CellLayout): HorizontalAlign {
  if (cellData?.t === CellValueType.NUMBER) return HorizontalAlign.RIGHT;
  if (cellData?.t === CellValueType.BOOLEAN) return HorizontalAlign.CENTER;
  return alignmentOfText(cellData?.p?.body?.dataStream ?? String(cellData?.v ?? "")) ?? HorizontalAlign.LEFT;
}

/** The alignment that follows from a text. Most texts have none. */
function alignmentOfText(text: string): HorizontalAlign | undefined {
  if (isErrorText(text.trimEnd())) return HorizontalAlign.CENTER;
  return runsRightToLeft(text) ? HorizontalAlign.RIGHT : undefined;
}

let isPatched = false;

export function patchRtlText(): void {
  if (isPatched) return;
  isPatched = true;

  type Overflow = (row: number, column: number, layout: CellLayout) => boolean;
  const overflow = Reflect.get(SpreadsheetSkeleton.prototype, "_calculateOverflowCell") as Overflow;
  const patched = function (this: SpreadsheetSkeleton, row: number, column: number, layout: CellLayout): boolean {
    const isMirrored = Boolean(this.worksheet.isRightToLeft());
    const given = layout.horizontalAlign ?? HorizontalAlign.UNSPECIFIED;
    if (!isRotated(layout)) {
      const alignment = given === HorizontalAlign.UNSPECIFIED ? alignmentOf(layout) : given;
      // The cell is drawn from this layout afterwards, so its alignment is changed here.
      if (isMirrored) layout.horizontalAlign = mirroredAlignment(alignment);
      else if (alignment !== HorizontalAlign.LEFT && layout.cellData?.t !== CellValueType.NUMBER)
        layout.horizontalAlign = alignment;
    }
    return overflow.call(this, row, column, layout);
  };
  Reflect.set(SpreadsheetSkeleton.prototype, "_calculateOverflowCell", patched);

  type Offset = (this: Documents, ...args: unknown[]) => number;
  const offset = Reflect.get(Documents.prototype, "_horizontalHandler") as Offset;
  Reflect.set(Documents.prototype, "_horizontalHandler", function (this: Documents, ...args: unknown[]): number {
    const [width, left, right, given, vertexAngle = 0, centerAngle = 0, type] = args;
    const isText = type !== CellValueType.NUMBER && type !== CellValueType.BOOLEAN;
    if (given !== HorizontalAlign.UNSPECIFIED || vertexAngle || centerAngle || !isText) return offset.apply(this, args);
    const text = this.getSkeleton()?.getViewModel().getDataModel().getBody()?.dataStream ?? "";
    const alignment = alignmentOfText(text) ?? given;
    return offset.call(this, width, left, right, alignment, vertexAngle, centerAngle, type);
  });

  const draw = Text.drawWith;
  Text.drawWith = function (this: typeof Text, context, props, layout) {
    if (!runsRightToLeft(props.text)) return draw.call(this, context, props, layout);
    context.save();
    context.direction = "rtl";
    context.textAlign = "left";
    try {
      return draw.call(this, context, props, layout);
    } finally {
      context.restore();
    }
  };
}
