/** A list of two columns in a file so large that only some of its cells are in the grid. */
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";

const HEAD = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>1</v></c></row>';

export async function openLargeList(rowCount: number) {
  const { runtime, workbook, sheet, surface, state } = await openForAgents(smallWorkbook([{ rows: HEAD }]));
  sheet.setRowCount(rowCount);
  sheet.getRange(`B${rowCount}`).setValue(1);
  const sheets = state.file.sheets.map((one) => ({ ...one, rowCount }));
  const flags = { ...state.flags, preloadComplete: false };
  const large = { ...state, file: { ...state.file, sheets }, flags, formulaMode: false };
  const told: (string | null)[] = [];
  const context = {
    ...surface.view,
    lazyWorkbookRef: { current: large },
    setMessage: (text: string | null) => void told.push(text),
    setPendingEdits() {},
  };
  const range = sheet.getRange(`A1:B${rowCount}`);
  return {
    context,
    target: { runtime, api: runtime.api, workbook, sheet, range, ranges: [range.getRange()] },
    /** The messages to people. */
    told,
  };
}
