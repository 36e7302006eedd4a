/** Where a drawing lies on a sheet. */
import { clamp, EMU_PER_PX } from "../../../../shared/index.ts";
import type { DrawingAnchor } from "../../../../shared/workbook/index.ts";
import type { Box } from "../protocol.ts";
import type { Lines, SheetModel } from "../sheet-model.ts";

/** An offset reaches no further than the end of its cell. */
const placeIn = (lines: Lines, index: number, offset: number) =>
  lines.start(index) + clamp(offset / EMU_PER_PX, 0, lines.size(index));

export function boxOf({ rows, columns }: SheetModel, anchor: DrawingAnchor, rotation = 0): Box {
  const left = placeIn(columns, anchor.fromColumn, anchor.fromColumnOffset);
  const top = placeIn(rows, anchor.fromRow, anchor.fromRowOffset);
  const width = Math.max(0, placeIn(columns, anchor.toColumn, anchor.toColumnOffset) - left);
  const height = Math.max(0, placeIn(rows, anchor.toRow, anchor.toRowOffset) - top);
  // Files anchor an object that is turned on its side by the bounds that it has then.
  const turned = ((rotation % 180) + 180) % 180;
  if (turned < 45 || turned >= 135) return { left, top, width, height };
  return { left: left + (width - height) / 2, top: top + (height - width) / 2, width: height, height: width };
}
