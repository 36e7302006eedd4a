/**
 * The part of this folder that pages may load: the types of ops, the catalogue, the names of fields and the colours of
 * charts. It imports nothing of Node.
 */
export { opUsage } from "./catalogue/listings.ts";
export { isOpName, OP_DOCS, type OpFields, type PublicOpName } from "./catalogue/op-docs.ts";
export {
  KNOWN_OP_FIELDS,
  nearMissKey,
  OP_SHARED_FIELDS,
  OP_TARGET_FIELDS,
  OP_TOP_LEVEL_FIELDS,
} from "./checks/op-keys.ts";
export { GuidedError } from "./guided-error.ts";
export { type OpRecord, targetOf } from "./op.ts";
export { distinctMarks, expandMarks, MARK_DISTANCES, NEAR_NEUTRAL_CHROMA } from "./ops/charts/mark-colors.ts";
export { chartTextSizeFor } from "./ops/charts/text-size.ts";
export { countedAsSent } from "./transaction/failures.ts";
