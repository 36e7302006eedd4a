/**
 * The schema of a transaction from a view, and of its result. Ops that contain parts of packages are only available to
 * the main process.
 */
import { z } from "zod";
import {
  failureText,
  filePath,
  flag,
  list,
  nonNegativeInteger,
  record,
  shortText,
  sourceId,
} from "../records/scalars.ts";
import { renderSlidesWireSchemaV1 } from "../render/slide.ts";
import { CHART_OPS } from "./chart-ops.ts";
import { DECK_OPS } from "./deck-ops.ts";
import { ELEMENT_OPS } from "./element-ops.ts";
import { TABLE_OPS } from "./table-ops.ts";

export const canonicalApplyTxnOp = z.discriminatedUnion("op", [
  ...ELEMENT_OPS,
  ...TABLE_OPS,
  ...CHART_OPS,
  ...DECK_OPS,
]);

/** The greatest number of ops in one transaction. */
export const MAX_OPS = 100;

export const canonicalTxnRequest = record({
  ops: list(canonicalApplyTxnOp, MAX_OPS).min(1),
  isolation: z.enum(["atomic", "per_op"]).optional(),
  dryRun: flag.optional(),
  /** Whether a model has written the ops, so that nobody has seen the text being typed. */
  isByModel: flag.optional(),
  /** Whether texts that the ops don't name keep their sizes, even if those like them shrink. */
  keepsOthers: flag.optional(),
});

export const canonicalTxnResult = record({
  applied: flag,
  dryRun: flag.optional(),
  /** The plan of a dry run: a line for each op that would apply. */
  plan: list(failureText).optional(),
  failures: list(record({ index: nonNegativeInteger, error: failureText })).optional(),
  records: list(record({ op: shortText, target: filePath.optional(), created: list(sourceId).optional() })).optional(),
  slides: renderSlidesWireSchemaV1.optional(),
});

export type CanonicalOp = z.infer<typeof canonicalApplyTxnOp>;
export type CanonicalTxnResult = z.infer<typeof canonicalTxnResult>;
