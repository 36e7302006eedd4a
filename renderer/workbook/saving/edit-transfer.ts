import {
  MAX_SAVE_EDITS,
  MAX_SAVE_EDITS_TOTAL,
  type WorkbookBridge,
  type WorkbookCellEdit,
  type WorkbookSavePayload,
} from "../../../shared/workbook/index.ts";

export type TransferBridge = Pick<
  WorkbookBridge,
  "beginSaveEditsTransfer" | "sendSaveEditsChunk" | "abortSaveEditsTransfer"
>;

/** A request may take 32 MiB, results of formulas and pictures included. An edit takes about a hundred bytes, or its text. */
const INLINE_BYTES = 8 * 1024 * 1024;

/** The page stands still while one of them is packed. */
const SLICE_EDITS = 4000;

function fitsInline(edits: readonly WorkbookCellEdit[]): boolean {
  if (edits.length > MAX_SAVE_EDITS) return false;
  let bytes = 0;
  for (const { value, formula, rich, style } of edits) {
    bytes += 100 + String(value).length * 3 + (formula?.length ?? 0) * 3;
    if (rich) bytes += JSON.stringify(rich).length * 3;
    if (style) bytes += 200;
    if (bytes > INLINE_BYTES) return false;
  }
  return true;
}

/** Few edits go with the save itself, many ahead of it in slices. */
export async function transferSaveEdits(
  bridge: TransferBridge,
  sessionId: string,
  edits: WorkbookCellEdit[],
): Promise<Pick<WorkbookSavePayload, "edits" | "editsTransferId">> {
  if (fitsInline(edits)) return { edits };
  const total = edits.length;
  if (total > MAX_SAVE_EDITS_TOTAL)
    throw new Error(
      `This save contains ${total.toLocaleString()} cell edits, above the ${MAX_SAVE_EDITS_TOTAL.toLocaleString()} maximum for a single save.`,
    );
  const transferId = crypto.randomUUID();
  await bridge.beginSaveEditsTransfer({ sessionId, transferId, total });
  try {
    for (let seq = 0; seq * SLICE_EDITS < total; seq++) {
      const slice = edits.slice(seq * SLICE_EDITS, (seq + 1) * SLICE_EDITS);
      await bridge.sendSaveEditsChunk({ sessionId, transferId, seq, edits: slice });
    }
  } catch (error) {
    await bridge.abortSaveEditsTransfer({ sessionId, transferId }).catch(() => {});
    throw error;
  }
  return { edits: [], editsTransferId: transferId };
}
