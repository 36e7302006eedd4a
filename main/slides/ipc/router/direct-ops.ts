/** Converts the page's direct edits to ops. */
import { parseSlidesWireRequest, type SizeEmu } from "../../../../pptx-runtime/contract/index.ts";
import type { OpRecord } from "../../../../pptx-runtime/ops/index.ts";
import {
  addElementOp,
  batchOf,
  deleteElementOp,
  editTransformOp,
} from "../../../../pptx-runtime/page-service/index.ts";
import { compact } from "../../../../shared/index.ts";

type OpEditMethod = "addElement" | "editTransform" | "deleteElement" | "applyTxn";

/** The ops of an edit, with the options that a page can give to `applyTxn`. */
interface OpEdit {
  readonly commands: readonly OpRecord[];
  readonly isolation?: "atomic" | "per_op";
  readonly dryRun?: boolean;
  readonly isByModel?: boolean;
  readonly keepsOthers?: boolean;
}

/** The op for a method's input. Undefined if the input is invalid. */
export function opEditOf(method: OpEditMethod, input: unknown, slideSize: SizeEmu): OpEdit | undefined {
  if (method === "applyTxn") {
    const [txn] = parseSlidesWireRequest(method, [input]) ?? [];
    return txn && compact(batchOf(txn));
  }
  if (method === "addElement") {
    const [element] = parseSlidesWireRequest(method, [input]) ?? [];
    return element && { commands: [addElementOp(element, slideSize)] };
  }
  if (method === "editTransform") {
    const [frame] = parseSlidesWireRequest(method, [input]) ?? [];
    return frame && { commands: [editTransformOp(frame, slideSize)] };
  }
  const [doomed] = parseSlidesWireRequest(method, [input]) ?? [];
  return doomed && { commands: [deleteElementOp(doomed)] };
}
