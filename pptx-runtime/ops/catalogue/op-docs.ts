import type { OpName } from "../op-names.ts";
import { CONTENT_DOCS } from "./content-docs.ts";
import type { OpDoc } from "./op-doc.ts";
import { STRUCTURE_DOCS } from "./structure-docs.ts";

/** The catalogue: an entry for every op, in the order that all listings follow. */
export const OP_DOCS: Readonly<Record<OpName, OpDoc>> = { ...CONTENT_DOCS, ...STRUCTURE_DOCS };
