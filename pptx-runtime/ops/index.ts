/**
 * The edits that can be made to a presentation: named ops, which are run in transactions, and their catalogue for
 * agents.
 */
export { CANONICAL_APPLY_TXN_OP_NAMES, opUsage, opVocabulary } from "./catalogue/listings.ts";
export { GROUP_ORDER, type OpDoc, type OpGroup } from "./catalogue/op-doc.ts";
export { isOpName, OP_DOCS, OP_NAMES, type OpName, type OpWithoutExample } from "./catalogue/op-docs.ts";
export { normalizeOpColors } from "./checks/colors.ts";
export {
  INTERNAL_OP_FIELDS,
  KNOWN_OP_FIELDS,
  nearestKey,
  nearMissKey,
  OP_SHARED_FIELDS,
  OP_TARGET_FIELDS,
  OP_TOP_LEVEL_FIELDS,
} from "./checks/op-keys.ts";
export { type EditScript, mapScriptOps, type ScriptBox, type ScriptEdit, type ScriptStyle } from "./edit-script.ts";
export { GuidedError } from "./guided-error.ts";
export { isOpRecord, type MutationScope, type OpRecord, type OpTarget, targetOf } from "./op.ts";
export type { EditParagraph, EditRun } from "./ops/edit-paragraphs.ts";
export { joinedLines, placesOf, sourceLines } from "./ops/soft-lines.ts";
export { continuableLines, withSubPoints } from "./ops/sub-points.ts";
export { OP_DOCUMENT_MUTATION_SCOPES, opDocumentMutationScope, REGISTRY } from "./registry.ts";
export { findElementByRef, slideIndexOf, targetedPart } from "./targets.ts";
export { countedAsSent, failureReceiptOp } from "./transaction/failures.ts";
export {
  cloneOpened,
  cloneSlide,
  forkOpenedForOps,
  forkPartsForOps,
  opsStayOnTheirSlides,
} from "./transaction/fork.ts";
export type { AppliedRecord, FailureRecord, TxnIsolation, TxnRequest, TxnResult } from "./transaction/records.ts";
export { runTxn } from "./transaction/run-txn.ts";
