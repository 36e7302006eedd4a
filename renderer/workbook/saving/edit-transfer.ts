import {
  MAX_SAVE_EDITS,
  MAX_SAVE_EDITS_TOTAL,
  SAVE_EDITS_CHUNK_MAX,
  type WorkbookBridge,
  type WorkbookCellEdit,
  type WorkbookSavePayload,
} from "../../../shared/workbook/index.ts";

export type TransferBridge = Pick<
  WorkbookBridge,
  "beginSaveEditsTransfer" | "sendSaveEditsChunk" | "abortSaveEditsTransfer"
>;

/** Few edits go with the save itself, many ahead of it in slices. */
export async function transferSaveEdits(
  bridge: TransferBridge,
  sessionId: string,
  edits: WorkbookCellEdit[],
  mostInline = MAX_SAVE_EDITS,
): Promise<Pick<WorkbookSavePayload, "edits" | "editsTransferId">> {
  if (edits.length <= mostInline) return { edits };
  const total = edits.length;
  if (total > MAX_SAVE_EDITS_TOTAL)
    throw new Error(
      `This save contains ${total.toLocaleString()} cell edits, above the ${MAX_SAVE_EDITS_TOTAL.toLocaleString()} maximum for a single save.`,
    );
  const transferId = crypto.randomUUID();
  await bridge.beginSaveEditsTransfer({ sessionId, transferId, total });
  try {
    for (let seq = 0; seq * SAVE_EDITS_CHUNK_MAX < total; seq++) {
      const start = seq * SAVE_EDITS_CHUNK_MAX;
      await bridge.sendSaveEditsChunk({
        sessionId,
        transferId,
        seq,
        edits: edits.slice(start, start + SAVE_EDITS_CHUNK_MAX),
      });
    }
  } catch (error) {
    await bridge.abortSaveEditsTransfer({ sessionId, transferId }).catch(() => {});
    throw error;
  }
  return { edits: [], editsTransferId: transferId };
}
