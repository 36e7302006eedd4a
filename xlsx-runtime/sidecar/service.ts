/**
 * The open workbooks and the requests to them. Several requests for a workbook can run at the same time, since it never
 * changes.
 */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { captureDiskStamp, sameStamp } from "../../machine/index.ts";
import { CodedError } from "../../shared/index.ts";
import { pack } from "../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes, openWorkbookFile } from "../file/index.ts";
import type { OpenedSession, OpenRequest, SidecarAnswer, SidecarMethod, SidecarRequest } from "./protocol.ts";
import { buildSave, type CapturedSave, captureSave, writeCopy } from "./saves.ts";
import { EditTransfers } from "./transfers.ts";

/**
 * The maximum size of a sheet for automatic recovery copies. Writing a larger one in the background would need too much
 * memory.
 */
const MAX_SHEET_BYTES_FOR_COPIES = 100 * 2 ** 20;

type Handlers = {
  readonly [Method in SidecarMethod]: (
    request: SidecarRequest<Method>,
  ) => SidecarAnswer<Method> | Promise<SidecarAnswer<Method>>;
};

let loadedCalculation: Promise<typeof import("./recalculation/recalculate.ts")> | undefined;

/** The engine for formulas is large, so it is loaded on demand. Most workbooks are computed by their view. */
function calculation() {
  loadedCalculation ??= import("./recalculation/recalculate.ts");
  return loadedCalculation;
}

export function createSidecarService(): Handlers {
  const workbooks = new Map<string, OpenedWorkbook>();
  const captures = new Map<string, CapturedSave>();
  const transfers = new EditTransfers();

  function workbook(sessionId: string): OpenedWorkbook {
    const opened = workbooks.get(sessionId);
    if (!opened) throw new CodedError("NO_SESSION", "NO_SESSION: the workbook is not open");
    return opened;
  }

  function captured(captureId: string): CapturedSave {
    const capture = captures.get(captureId);
    if (!capture) throw new CodedError("XLSX_CAPTURE_UNKNOWN", "The save is not known");
    return capture;
  }

  return {
    async openWorkbook(request) {
      const { opened, answer } = await open(request);
      workbooks.set(request.sessionId, opened);
      return answer;
    },
    closeWorkbook({ sessionId }) {
      const closed = workbooks.get(sessionId);
      workbooks.delete(sessionId);
      if (closed) void loadedCalculation?.then(({ forgetCalculation }) => forgetCalculation(closed));
      transfers.abortAll(sessionId);
    },
    readRange: ({ sessionId, ...request }) => pack(workbook(sessionId).readRange(request)),
    readFormulas: ({ sessionId, ...request }) => workbook(sessionId).readFormulas(request),
    readMedia: ({ sessionId, visualId }) => workbook(sessionId).readMedia(visualId),
    readPivotDefinition: ({ sessionId, ...request }) => workbook(sessionId).readPivotDefinition(request),
    async recalculate({ sessionId, ...request }) {
      const { recalculate } = await calculation();
      return recalculate(workbook(sessionId), request);
    },
    beginTransfer(request) {
      workbook(request.sessionId);
      transfers.begin(request);
    },
    addTransferChunk: ({ sessionId, chunk }) => transfers.add(sessionId, chunk),
    abortTransfer: ({ sessionId, transferId }) => transfers.abort(sessionId, transferId),
    captureSave({ sessionId, captureId, save }) {
      captures.set(captureId, captureSave({ sessionId, opened: workbook(sessionId) }, save, transfers));
    },
    async buildSave(request) {
      const { built, candidate } = await buildSave(captured(request.captureId), request);
      workbooks.set(request.candidateSessionId, candidate);
      return { ...built, file: { ...built.file, sessionId: request.candidateSessionId } };
    },
    writeCopy: ({ captureId, path }) => writeCopy(captured(captureId), path),
    dropCapture({ captureId }) {
      captures.delete(captureId);
    },
  };
}

async function open(request: OpenRequest): Promise<{ opened: OpenedWorkbook; answer: OpenedSession }> {
  const { sessionId, path, expectedSha256 } = request;
  if (path === undefined) {
    // A text file without any line becomes a workbook with an empty sheet.
    const opened = await openWorkbookBytes(new Uint8Array(), "blank.csv");
    return { opened, answer: { file: { ...opened.file, sessionId } } };
  }
  if (expectedSha256 !== undefined && (await digestOf(path)) !== expectedSha256)
    throw new CodedError("EXTERNAL_MODIFICATION", "EXTERNAL_MODIFICATION: the file has been changed since");
  const before = await captureDiskStamp(path);
  const opened = await openWorkbookFile(path);
  const stamp = await captureDiskStamp(path);
  const { file } = opened;
  const tooLarge = file.sheets.some(({ sourceXmlBytes = 0 }) => sourceXmlBytes > MAX_SHEET_BYTES_FOR_COPIES);
  return {
    opened,
    answer: {
      file: { ...file, sessionId, ...(tooLarge && { automaticRecoveryDisabled: true }) },
      // If a file was changed while it was being read, its version is unknown.
      ...(sameStamp(before, stamp) && { stamp }),
    },
  };
}

async function digestOf(path: string): Promise<string> {
  return createHash("sha256")
    .update(await readFile(path))
    .digest("hex");
}
