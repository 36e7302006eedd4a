/** Saves workbooks. Calls that change their files, or the edits for one, run one after another. */
import { AsyncMutex, isRecord } from "../../shared/index.ts";
import {
  hasSaveChange,
  MAX_SAVE_EDITS,
  MAX_SAVE_EDITS_TOTAL,
  pack,
  parseOrRefuse,
  parseResidentSaveRequest,
  parseResidentTransferRequest,
  SAVE_EDITS_CHUNK_MAX,
  type SaveDecisionRequest,
  saveDecisionAckSchema,
  saveDecisionRequestSchema,
  saveHandoffSourceSchema,
  saveResultSchema,
  saveStatusRequestSchema,
  saveStatusResultSchema,
  uuidSchema,
  type WorkbookBridge,
  workbookSaveHandoffRequestSchema,
} from "../../shared/workbook/index.ts";
import type { Line } from "./line.ts";
import { checkedSession } from "./reads.ts";

type Saves = Pick<
  WorkbookBridge,
  | "saveWorkbookEdits"
  | "beginSaveEditsTransfer"
  | "sendSaveEditsChunk"
  | "sendPackedSaveEdits"
  | "abortSaveEditsTransfer"
  | "writeRecoveryCopy"
  | "hasLostFile"
  | "autoRenameWorkbook"
  | "getSaveHandoffSource"
  | "saveWorkbookHandoff"
  | "acceptSavedBaseline"
  | "discardSavedCandidate"
  | "getSaveStatus"
  | "saveWorkbookForResidentClose"
  | "transferResidentSaveEdits"
>;

export function createSaves({ ask }: Line): Saves {
  const queue = new AsyncMutex();
  /**
   * Recovery copies don't wait for saves, since a save can take until people have answered a question, or until a drive
   * responds. A save removes the copy that it makes outdated, so it waits for a copy that is being written.
   */
  const copies = new AsyncMutex();
  const inTurn =
    <Request, Answer>(work: (request: Request) => Promise<Answer>) =>
    (request: Request) =>
      queue.run(async () => {
        await copies.run(() => {});
        return work(request);
      });

  const decide = (action: SaveDecisionRequest["action"], message: "acceptSavedBaseline" | "discardSavedCandidate") =>
    inTurn(async (input: SaveDecisionRequest) => {
      const request = saveDecisionRequestSchema.parse(input);
      if (request.action !== action) throw new TypeError("Invalid save handoff decision action");
      return saveDecisionAckSchema.parse(await ask(message, request));
    });

  return {
    saveWorkbookEdits: inTurn((request) => ask("saveWorkbookEdits", withChange(request))),
    writeRecoveryCopy: (request) => copies.run(() => ask("writeRecoveryCopy", withChange(request))),
    hasLostFile: () => ask("hasLostFile"),
    beginSaveEditsTransfer: inTurn((request) => ask("beginSaveEditsTransfer", checkedBegin(request))),
    sendSaveEditsChunk: inTurn((request) => ask("sendSaveEditsChunk", packedChunk(request))),
    sendPackedSaveEdits: (sessionId, chunks) =>
      queue.run(() => ask("sendSaveEditsChunk", { sessionId: checkedSession(sessionId), chunks })),
    abortSaveEditsTransfer: inTurn((request) =>
      ask("abortSaveEditsTransfer", transferOf(request, "Invalid save transfer request.")),
    ),
    async autoRenameWorkbook(sessionId, baseName) {
      checkedSession(sessionId);
      if (typeof baseName !== "string" || baseName === "" || baseName.length > 100)
        throw new Error("Invalid workbook name.");
      return ask("autoRenameWorkbook", sessionId, baseName);
    },

    getSaveHandoffSource: async () => saveHandoffSourceSchema.parse(await ask("getSaveHandoffSource")),
    saveWorkbookHandoff: inTurn(async (request) =>
      saveResultSchema.parse(await ask("saveWorkbookHandoff", workbookSaveHandoffRequestSchema.parse(request))),
    ),
    acceptSavedBaseline: decide("accept", "acceptSavedBaseline"),
    discardSavedCandidate: decide("discard", "discardSavedCandidate"),
    getSaveStatus: async (request) =>
      saveStatusResultSchema.parse(await ask("getSaveStatus", saveStatusRequestSchema.parse(request))),

    saveWorkbookForResidentClose: inTurn(async (request) =>
      saveResultSchema.parse(await ask("saveWorkbookForResidentClose", parseResidentSaveRequest(request))),
    ),
    transferResidentSaveEdits: inTurn(async (request) => {
      await ask("transferResidentSaveEdits", parseResidentTransferRequest(request));
    }),
  };
}

/** The main process checks the whole request. A save without any changes isn't even sent. */
function withChange(request: unknown): unknown {
  const isFit =
    isRecord(request) &&
    !(Array.isArray(request.edits) && request.edits.length > MAX_SAVE_EDITS) &&
    hasSaveChange(request);
  if (!isFit) throw new Error("Invalid workbook save request.");
  return request;
}

function transferOf(request: unknown, refusal: string): Readonly<Record<string, unknown>> {
  if (!isRecord(request)) throw new Error(refusal);
  parseOrRefuse(uuidSchema, request.sessionId, "Invalid save transfer session.");
  parseOrRefuse(uuidSchema, request.transferId, "Invalid save transfer id.");
  return request;
}

const isWhole = (value: unknown, from: number, to: number) =>
  typeof value === "number" && Number.isInteger(value) && value >= from && value <= to;

function checkedBegin(input: unknown): unknown {
  const request = transferOf(input, "Invalid save transfer request.");
  if (!isWhole(request.total, 1, MAX_SAVE_EDITS_TOTAL))
    throw new Error(`Invalid save transfer size. (${request.total} exceeds the ${MAX_SAVE_EDITS_TOTAL} limit)`);
  return request;
}

function packedChunk(input: unknown): unknown {
  const request = transferOf(input, "Invalid save transfer chunk.");
  if (!isWhole(request.seq, 0, Number.MAX_SAFE_INTEGER)) throw new Error("Invalid save transfer chunk index.");
  if (!Array.isArray(request.edits) || !isWhole(request.edits.length, 1, SAVE_EDITS_CHUNK_MAX))
    throw new Error("Invalid save transfer chunk edits.");
  return { sessionId: request.sessionId, chunks: [pack(request)] };
}
