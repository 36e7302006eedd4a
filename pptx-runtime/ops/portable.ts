/** What pages may load of this folder: the catalogue and the names of fields. It pulls in nothing of Node. */
export { opUsage } from "./catalogue/listings.ts";
export { OP_DOCS } from "./catalogue/op-docs.ts";
export {
  KNOWN_OP_FIELDS,
  nearMissKey,
  OP_SHARED_FIELDS,
  OP_TARGET_FIELDS,
  OP_TOP_LEVEL_FIELDS,
} from "./checks/op-keys.ts";
export { GuidedError } from "./guided-error.ts";
export { isOpName } from "./op-names.ts";
