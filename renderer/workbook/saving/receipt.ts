import { CodedError } from "../../../shared/index.ts";
import type { SaveCapture, SaveHandoffSource, SaveResult } from "../../../shared/workbook/index.ts";
import { isSameSaveSource } from "../../../shared/workbook/index.ts";
import { BASELINE_MISMATCH } from "./baseline.ts";

const CAPTURE_MISMATCH = "SAVE_CAPTURE_MISMATCH";

/** Refuses the answer to another save, and one that speaks of another file or state than was sent. */
export function checkSaveReceipt(
  result: SaveResult,
  expected: { readonly capture: SaveCapture; readonly source: SaveHandoffSource },
): void {
  const { capture, source } = expected;
  if ("saveId" in result && result.saveId !== capture.saveId) throw new CodedError(CAPTURE_MISMATCH, CAPTURE_MISMATCH);
  if (!("receipt" in result)) return;
  const { receipt } = result;
  if (!isSameSaveSource(receipt.source, source)) throw new CodedError(BASELINE_MISMATCH, BASELINE_MISMATCH);
  const keys = ["saveId", "mutationRevision", "payloadDigest", "userStateDigest"] as const;
  if (keys.some((key) => receipt.capture[key] !== capture[key]))
    throw new CodedError(CAPTURE_MISMATCH, CAPTURE_MISMATCH);
}
