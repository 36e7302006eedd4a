/** Common steps of a workbook's view. */
import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  type CellScalar,
  type Packed,
  type SaveHandoffSource,
  type SaveResult,
  unpack,
  type WorkbookFile,
  type WorkbookRangeResult,
  type WorkbookSaveHandoffRequest,
} from "../../../shared/workbook/index.ts";
import { editOf, payloadOf } from "../../testing/saves.ts";
import { smallWorkbook } from "../../testing/small-workbook.ts";
import { queueWorkbookForView } from "../index.ts";
import type { TestView, testEngine } from "./engine.ts";

const DIGEST = "ab".repeat(32);

export function writeWorkbook(path: string, value: number): void {
  writeFileSync(path, smallWorkbook([{ rows: `<row r="1"><c r="A1"><v>${value}</v></c></row>` }]));
}

/** Opens a file whose first cell is 7 in a view. */
export async function openWorkbook(engine: ReturnType<typeof testEngine>, name = "budget.xlsx") {
  const path = join(engine.folder, name);
  writeWorkbook(path, 7);
  const view = engine.openView();
  queueWorkbookForView(view.page, path);
  const file = await view.ask<WorkbookFile>("selectWorkbook");
  return { view, file, path };
}

export async function firstCell(view: TestView, { sessionId }: Pick<WorkbookFile, "sessionId">): Promise<CellScalar> {
  const range = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 };
  const request = { sessionId, sheetId: "sheet-1", range };
  const { cells } = unpack(await view.ask<Packed<WorkbookRangeResult>>("readWorkbookRange", request));
  return cells[0]?.value ?? null;
}

/** Creates the request for saving a value in the first cell. */
export async function handoffOf(
  view: TestView,
  value: number,
  fields: Partial<WorkbookSaveHandoffRequest> = {},
): Promise<WorkbookSaveHandoffRequest> {
  const capture = { saveId: randomUUID(), mutationRevision: 3, payloadDigest: DIGEST, userStateDigest: DIGEST };
  return {
    source: await view.ask<SaveHandoffSource>("getSaveHandoffSource"),
    capture,
    target: { kind: "current", expectedDigest: null, lastPersistedSaveId: null },
    intent: "edits",
    payload: payloadOf({ edits: [editOf("A1", value)] }),
    ...fields,
  };
}

export async function save(view: TestView, value: number, fields?: Partial<WorkbookSaveHandoffRequest>) {
  return view.ask<SaveResult>("saveWorkbookHandoff", await handoffOf(view, value, fields));
}
