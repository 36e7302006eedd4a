import { ConditionalFormattingService } from "@univerjs/sheets-conditional-formatting";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";
import { worksheetAt } from "../worksheet-at.ts";

/** If a conditional format sets one border of a cell, the cell keeps its others. The grid would remove them. */
export function keepOtherSides(runtime: GridRuntime): Disposer {
  const formats = runtime.univer.__getInjector().get(ConditionalFormattingService);
  /** Whether the cell is being read without its conditional formats. */
  let isBeneath = false;
  return wrapMethod(formats, "composeStyle", (compose) => (unitId, sheetId, row, column) => {
    if (isBeneath) return null;
    const composed = compose(unitId, sheetId, row, column);
    if (!composed?.style?.bd) return composed;
    const sheet = worksheetAt(runtime, unitId, sheetId);
    isBeneath = true;
    try {
      const beneath = sheet?.getComposedCellStyle(row, column);
      return { ...composed, style: { ...composed.style, bd: { ...beneath?.bd, ...composed.style.bd } } };
    } finally {
      isBeneath = false;
    }
  });
}
