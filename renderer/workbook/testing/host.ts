/**
 * The host of a workbook's page, without other processes. Files are in memory, and are read and saved like in the
 * program.
 */
import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import {
  type Packed,
  pack,
  parsePivotRequest,
  type SaveDecisionAck,
  type SaveDecisionRequest,
  type SaveHandoffSource,
  type SaveResult,
  saveResultSchema,
  unpack,
  type WorkbookBridge,
  type WorkbookClipboardContent,
  type WorkbookSaveEditsAbort,
  type WorkbookSaveEditsBegin,
  type WorkbookSaveEditsChunk,
  type WorkbookSaveHandoffRequest,
  workbookSaveHandoffRequestSchema,
} from "../../../shared/workbook/index.ts";
import { type OpenedWorkbook, openWorkbookBytes, saveWorkbookFile } from "../../../xlsx-runtime/file/index.ts";
import { recalculate } from "../../../xlsx-runtime/sidecar/recalculation/recalculate.ts";

export type Answers = Readonly<Record<string, (...args: never[]) => unknown>>;

export interface WorkbookSource {
  /**
   * The path of a file. Alternatively, `bytes` and `name` describe one. Without a file, the page shows a new workbook.
   */
  readonly path?: string;
  readonly bytes?: Uint8Array;
  readonly name?: string;
}

export interface TestHost {
  /** The functions that answer requests, by the names of the bridge's operations. */
  readonly answers: Answers;
  readonly opened: OpenedWorkbook | undefined;
  /** The bytes of each save, in order. */
  readonly saved: readonly Uint8Array[];
  clipboard: WorkbookClipboardContent;
  /** Sets the file that the person will choose in the next dialog. */
  pick(bytes: Uint8Array, name: string): Promise<void>;
}

export async function createTestHost({ path, bytes, name }: WorkbookSource): Promise<TestHost> {
  const content = bytes ?? (path && (await readFile(path)));
  const fileName = name ?? basename(path ?? "测试.xlsx");
  const opened = content ? await openWorkbookBytes(content, fileName) : undefined;
  const sessions = new Map(opened && [[opened.file.sessionId, opened]]);
  const saved: Uint8Array[] = [];
  const results = new Map<string, SaveResult>();
  const transfers = new Map<string, unknown[]>();
  let current = opened;
  let picked: OpenedWorkbook | undefined;

  const session = (id: string) => {
    const found = sessions.get(id);
    if (!found) throw new Error("XLSX_SESSION_CLOSED");
    return found;
  };

  const sourceOf = (book: OpenedWorkbook | undefined): SaveHandoffSource => {
    if (!book) throw new Error("XLSX_SESSION_CLOSED");
    const { sessionId, sha256 } = book.file;
    return { workbookSessionId: "test", rendererEpoch: 1, sessionId, sha256 };
  };

  async function save(request: WorkbookSaveHandoffRequest): Promise<SaveResult> {
    // The program's bridge also checks requests and results.
    const { source, capture, payload } = workbookSaveHandoffRequestSchema.parse(request);
    const { editsTransferId, ...records } = payload;
    const edits = (editsTransferId && transfers.get(editsTransferId)) || records.edits;
    const book = session(source.sessionId);
    const written = await saveWorkbookFile(book, { ...records, edits: edits as typeof records.edits });
    saved.push(written.bytes);
    const next = await openWorkbookBytes(written.bytes, fileName, written);
    sessions.set(next.file.sessionId, next);
    const { sha256 } = next.file;
    const file = { ...next.file, saveTarget: { expectedDigest: sha256, lastPersistedSaveId: capture.saveId } };
    const result: SaveResult = {
      status: "persisted-not-adopted",
      receipt: { source, capture, artifactSha256: sha256, target: { path: fileName, expectedDigest: sha256 } },
      candidate: { state: "available", file, sheetIdMap: written.sheetIdMap },
    };
    results.set(capture.saveId, result);
    return saveResultSchema.parse(result);
  }

  function decide(request: SaveDecisionRequest, action: "accept" | "discard"): SaveDecisionAck {
    const before = results.get(request.saveId);
    if (before?.status !== "persisted-not-adopted" || before.candidate.state !== "available")
      throw new Error("XLSX_SAVE_UNKNOWN");
    const { receipt, candidate } = before;
    if (action === "accept") current = session(request.candidateSessionId);
    const result: SaveResult =
      action === "accept"
        ? { status: "adopted", receipt, candidate, cleanup: "complete" }
        : { status: "persisted-not-adopted", receipt, candidate: { state: "discarded" } };
    results.set(request.saveId, result);
    return { status: "applied", decision: { decisionId: request.decisionId, action }, result };
  }

  const host: TestHost = {
    opened,
    saved,
    clipboard: {},
    async pick(bytes, name) {
      picked = await openWorkbookBytes(bytes, name);
      sessions.set(picked.file.sessionId, picked);
    },
    answers: {
      hasQueuedWorkbook: () => opened !== undefined,
      consumeNewBlankWorkbook: () => opened === undefined,
      selectWorkbook() {
        current = picked ?? current;
        picked = undefined;
        return current?.file ?? null;
      },
      readWorkbookRange: ({ sessionId, ...request }: Parameters<WorkbookBridge["readWorkbookRange"]>[0]) =>
        session(sessionId).readRange(request),
      readWorkbookRanges: (requests: Parameters<WorkbookBridge["readWorkbookRanges"]>[0]) =>
        requests.map(({ sessionId, ...request }) => pack(session(sessionId).readRange(request))),
      readWorkbookFormulas: ({ sessionId, ...request }: Parameters<WorkbookBridge["readWorkbookFormulas"]>[0]) =>
        session(sessionId).readFormulas(request),
      recalcWorkbook: ({ sessionId, ...request }: Parameters<WorkbookBridge["recalcWorkbook"]>[0]) =>
        recalculate(session(sessionId), request),
      readWorkbookMedia: ({ sessionId, visualId }: Parameters<WorkbookBridge["readWorkbookMedia"]>[0]) =>
        session(sessionId).readMedia(visualId),
      readPivotDefinition(sent: Parameters<WorkbookBridge["readPivotDefinition"]>[0]) {
        const { sessionId, ...request } = parsePivotRequest(sent);
        return session(sessionId).readPivotDefinition(request);
      },
      closeWorkbook: async (sessionId: string) => void sessions.delete(sessionId),
      beginSaveEditsTransfer: ({ transferId }: WorkbookSaveEditsBegin) => void transfers.set(transferId, []),
      sendSaveEditsChunk: ({ transferId, edits }: WorkbookSaveEditsChunk) =>
        void transfers.get(transferId)?.push(...edits),
      sendPackedSaveEdits: (_: string, chunks: readonly Packed<WorkbookSaveEditsChunk>[]) => {
        for (const { transferId, edits } of chunks.map(unpack)) transfers.get(transferId)?.push(...edits);
      },
      abortSaveEditsTransfer: ({ transferId }: WorkbookSaveEditsAbort) => void transfers.delete(transferId),
      getSaveHandoffSource: () => sourceOf(current),
      saveWorkbookHandoff: save,
      acceptSavedBaseline: (request: SaveDecisionRequest) => decide(request, "accept"),
      discardSavedCandidate: (request: SaveDecisionRequest) => decide(request, "discard"),
      getSaveStatus: ({ saveId }: { readonly saveId: string }) => {
        const result = results.get(saveId);
        return result ? { status: "found", decision: null, result } : { status: "unknown" };
      },
      readClipboard: () => host.clipboard,
      writeClipboard: (content: WorkbookClipboardContent) => {
        host.clipboard = content;
      },
      getLanguage: () => "zh",
      getTheme: () => "light",
      getUiScale: () => 1,
      notifyWorkbookOpened: () => {},
      notifyAgentReady: () => {},
      notifyPendingEdits: () => {},
      notifyCopies: () => {},
      writeRecoveryCopy: () => {},
      hasLostFile: () => false,
      autoRenameWorkbook: () => null,
      openExternalLink: () => {},
      requestFactCheck: () => ({ ok: false, error: randomUUID() }),
    },
  };
  return host;
}
