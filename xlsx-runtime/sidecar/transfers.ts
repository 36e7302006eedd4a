/** Receives cell edits in several chunks, if there are too many for a single request. */
import { z } from "zod";
import { getOrCreate, isRecord } from "../../shared/index.ts";
import {
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type Packed,
  SAVE_EDITS_CHUNK_MAX,
  unpack,
  type WorkbookCellEdit,
  type WorkbookSaveEditsBegin,
  type WorkbookSaveEditsChunk,
  workbookCellEditSchema,
  workbookSaveEditsChunkSchema,
  workbookStyleEditSchema,
} from "../../shared/workbook/index.ts";

interface Transfer {
  readonly sessionId: string;
  readonly total: number;
  readonly chunks: Packed<object>[];
  received: number;
}

/** The schema of a chunk without its edits. */
const frameSchema = workbookSaveEditsChunkSchema.extend({
  edits: z.array(z.unknown()).min(1).max(SAVE_EDITS_CHUNK_MAX),
});
const PLAIN_KEYS: ReadonlySet<string> = new Set([
  "sheetId",
  "row",
  "column",
  "writeValue",
  "value",
  "style",
  "styleReset",
]);

/**
 * Validates edits without the schema, which would take ten times as long. There can be millions of them, and almost all
 * consist of a value and a format that many cells share.
 */
function checkedChunk(given: unknown): WorkbookSaveEditsChunk {
  const chunk = frameSchema.parse(given);
  const formats = new Map<unknown, boolean>();
  const isFormat = (style: unknown) =>
    getOrCreate(formats, style, () => workbookStyleEditSchema.safeParse(style).success);
  function isPlain(edit: unknown): edit is WorkbookCellEdit {
    if (!isRecord(edit)) return false;
    for (const key in edit) if (!PLAIN_KEYS.has(key)) return false;
    const { sheetId, row, column, writeValue, value, style, styleReset } = edit;
    return (
      typeof sheetId === "string" &&
      sheetId !== "" &&
      isIndex(row, FORMULA_MAX_ROW) &&
      isIndex(column, FORMULA_MAX_COLUMN) &&
      writeValue === true &&
      (value === null || typeof value === "string" || typeof value === "boolean" || Number.isFinite(value)) &&
      (style === undefined || isFormat(style)) &&
      (styleReset === undefined || styleReset === true)
    );
  }
  return { ...chunk, edits: chunk.edits.map((edit) => (isPlain(edit) ? edit : workbookCellEditSchema.parse(edit))) };
}

const isIndex = (value: unknown, last: number) =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 && value <= last;

export class EditTransfers {
  readonly #transfers = new Map<string, Transfer>();

  begin({ sessionId, transferId, total }: WorkbookSaveEditsBegin): void {
    if (this.#transfers.has(transferId)) throw new Error("The save transfer has begun already.");
    this.#transfers.set(transferId, { sessionId, total, chunks: [], received: 0 });
  }

  /** The session of the caller has already been checked, so the one in the chunk is ignored. */
  add(sessionId: string, chunk: Packed<object>): void {
    const { transferId, seq, edits } = checkedChunk({ ...unpack(chunk), sessionId });
    const transfer = this.#of(sessionId, transferId);
    if (seq !== transfer.chunks.length) throw new Error("A chunk of the save transfer is missing.");
    if (transfer.received + edits.length > transfer.total) throw new Error("The save transfer exceeds its size.");
    transfer.chunks.push(chunk);
    transfer.received += edits.length;
  }

  /**
   * Ends the transfer and returns all edits in order. They stay compressed, since the records can take a gigabyte of
   * memory.
   */
  take(sessionId: string, transferId: string): Iterable<WorkbookCellEdit> {
    const { chunks, received, total } = this.#of(sessionId, transferId);
    if (received !== total) throw new Error("The save transfer is incomplete.");
    this.#transfers.delete(transferId);
    return {
      *[Symbol.iterator]() {
        for (const chunk of chunks) yield* checkedChunk({ ...unpack(chunk), sessionId }).edits;
      },
    };
  }

  abort(sessionId: string, transferId: string): void {
    if (this.#transfers.get(transferId)?.sessionId === sessionId) this.#transfers.delete(transferId);
  }

  abortAll(sessionId: string): void {
    for (const [transferId, transfer] of this.#transfers)
      if (transfer.sessionId === sessionId) this.#transfers.delete(transferId);
  }

  #of(sessionId: string, transferId: string): Transfer {
    const transfer = this.#transfers.get(transferId);
    if (transfer?.sessionId !== sessionId) throw new Error("The save transfer is unknown.");
    return transfer;
  }
}
