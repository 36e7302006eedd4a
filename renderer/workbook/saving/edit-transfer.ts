import { groupBy, sumOf } from "../../../shared/index.ts";
import {
  AreasByRow,
  cellCountOf,
  MAX_SAVE_EDITS_TOTAL,
  type Packed,
  pack,
  type WorkbookBridge,
  type WorkbookBulkConstantFill,
  type WorkbookCellEdit,
  type WorkbookSaveEditsChunk,
  type WorkbookSavePayload,
} from "../../../shared/workbook/index.ts";
import { UserError } from "../../ui-kit/index.ts";
import { type EditJournal, journalCellEdits, sheetsWithEdits } from "../journal/index.ts";
import { hostSheetId, type LazyWorkbook, nextTask } from "../view/index.ts";
import { constantFills } from "./constant-fills.ts";
import { t } from "./texts.ts";

export type TransferBridge = Pick<
  WorkbookBridge,
  "beginSaveEditsTransfer" | "sendSaveEditsChunk" | "abortSaveEditsTransfer"
> &
  Partial<Pick<WorkbookBridge, "sendPackedSaveEdits">>;

/**
 * The most bytes of edits that are sent with the save itself. A request is limited to 32 MiB, including results and
 * pictures.
 */
const INLINE_BYTES = 8 * 1024 * 1024;

/** The number of edits in a slice. The page is blocked while one is packed. */
const SLICE_EDITS = 4000;
/** The number of slices in one message, since each message has a delay of its own. */
const SLICES_AT_ONCE = 25;

/** The edits as a list. Undefined if there are too many to send them with the save. */
function inlineEdits(edits: Iterable<WorkbookCellEdit>): WorkbookCellEdit[] | undefined {
  const few: WorkbookCellEdit[] = [];
  let bytes = 0;
  for (const edit of edits) {
    const { value, formula, rich, style } = edit;
    few.push(edit);
    bytes += 100 + String(value).length * 3 + (formula?.length ?? 0) * 3;
    if (rich) bytes += JSON.stringify(rich).length * 3;
    if (style) bytes += 200;
    if (bytes > INLINE_BYTES) return undefined;
  }
  return few;
}

function* slicesOf(edits: Iterable<WorkbookCellEdit>): Generator<WorkbookCellEdit[]> {
  let slice: WorkbookCellEdit[] = [];
  for (const edit of edits) {
    slice.push(edit);
    if (slice.length < SLICE_EDITS) continue;
    yield slice;
    slice = [];
  }
  if (slice.length > 0) yield slice;
}

/** The captured cells of a save, which don't change while they are sent. */
type SavedCells = Pick<EditJournal, "cells" | "sheets">;

/**
 * Sends the edits of a save. A few are returned to be sent with the save itself, and many are sent before it in slices.
 * `check` throws for an edit that files can't store. `tell` is called with the progress, and throws to cancel the save.
 */
export async function transferSaveEdits(
  bridge: TransferBridge,
  state: LazyWorkbook,
  journal: SavedCells,
  check: (edit: WorkbookCellEdit) => void = () => {},
  tell: (done: number) => void = () => {},
): Promise<Pick<WorkbookSavePayload, "edits" | "editsTransferId" | "bulkConstantFills">> {
  const hostIds = new Map(sheetsWithEdits(journal).map(([sheetId]) => [sheetId, hostSheetId(state, sheetId)]));
  const forHost = <Item extends { sheetId: string }>(item: Item): Item => {
    item.sheetId = hostIds.get(item.sheetId) ?? item.sheetId;
    return item;
  };
  function* editsBeside(fills: readonly WorkbookBulkConstantFill[]): Generator<WorkbookCellEdit> {
    const filled = new Map([...groupBy(fills, ({ sheetId }) => sheetId)].map(([id, own]) => [id, new AreasByRow(own)]));
    for (const edit of journalCellEdits(journal)) {
      if (filled.get(edit.sheetId)?.at(edit.row, edit.column)) continue;
      check(edit);
      yield forHost(edit);
    }
  }
  const all = inlineEdits(editsBeside([]));
  if (all) return { edits: all };
  const fills = constantFills(journal);
  for (const { sheetId, startRow: row, startColumn: column, value } of fills)
    check({ sheetId, row, column, writeValue: true, value });
  const records = fills.length > 0 && { bulkConstantFills: fills.map((fill) => forHost({ ...fill })) };
  const few = records && inlineEdits(editsBeside(fills));
  if (few) return { edits: few, ...records };
  const { sessionId } = state.file;
  const total = sumOf(sheetsWithEdits(journal).map(([, cells]) => cells.size)) - sumOf(fills.map(cellCountOf));
  if (total > MAX_SAVE_EDITS_TOTAL)
    throw new UserError(
      () => t.appSaveTooMany({ most: MAX_SAVE_EDITS_TOTAL.toLocaleString("en-US") }),
      `This save contains ${total.toLocaleString()} cell edits, above the ${MAX_SAVE_EDITS_TOTAL.toLocaleString()} maximum for a single save.`,
    );
  const transferId = crypto.randomUUID();
  await bridge.beginSaveEditsTransfer({ sessionId, transferId, total });
  try {
    let [seq, sent] = [0, 0];
    // The next slices are packed while others are being sent. The bridge keeps their order.
    let sending = Promise.resolve();
    const send = async (next: Promise<void>) => {
      // An error is thrown where the promise is awaited. If an earlier one has failed, it must not be reported as
      // unhandled.
      next.catch(() => {});
      await sending;
      tell(sent / total);
      sending = next;
    };
    const { sendPackedSaveEdits } = bridge;
    const packed: Packed<WorkbookSaveEditsChunk>[] = [];
    for (const edits of slicesOf(editsBeside(fills))) {
      const chunk = { sessionId, transferId, seq: seq++, edits };
      sent += edits.length;
      if (!sendPackedSaveEdits) await send(bridge.sendSaveEditsChunk(chunk));
      else {
        packed.push(pack(chunk));
        await nextTask();
        if (packed.length === SLICES_AT_ONCE) await send(sendPackedSaveEdits(sessionId, packed.splice(0)));
      }
    }
    if (sendPackedSaveEdits && packed.length > 0) await send(sendPackedSaveEdits(sessionId, packed));
    await sending;
  } catch (error) {
    await bridge.abortSaveEditsTransfer({ sessionId, transferId }).catch(() => {});
    throw error;
  }
  return { edits: [], editsTransferId: transferId, ...records };
}
