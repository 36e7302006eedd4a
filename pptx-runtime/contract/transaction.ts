/**
 * The schema of a transaction from a view, and of its result. Ops that contain parts of packages are only available to
 * the main process.
 */
import { z } from "zod";
import { OP_DOCS, type OpFields, type PublicOpName } from "../ops/portable.ts";
import {
  clientRef,
  failureText,
  filePath,
  flag,
  list,
  nonNegativeInteger,
  record,
  shortText,
  sourceId,
} from "../records/index.ts";
import { renderSlidesWireSchemaV1 } from "./render/slide.ts";

type OpSchema = {
  [Name in PublicOpName]: z.ZodObject<
    { op: z.ZodLiteral<Name>; clientRef: typeof clientRef } & OpFields[Name],
    z.core.$strict
  >;
}[PublicOpName];

/** The schemas of the catalogue's public ops. The compiler can't tell which name in the list has which fields. */
const opSchemas = Object.entries(OP_DOCS).flatMap(([name, { fields }]) =>
  fields ? record({ op: z.literal(name), clientRef, ...fields }) : [],
) as unknown as [OpSchema, ...OpSchema[]];

export const canonicalApplyTxnOp = z.discriminatedUnion("op", opSchemas);

/** The greatest number of ops in one transaction. */
export const MAX_OPS = 100;

export const canonicalTxnRequest = record({
  ops: list(canonicalApplyTxnOp, MAX_OPS).min(1),
  isolation: z.enum(["atomic", "per_op"]).optional(),
  dryRun: flag.optional(),
  /** Whether a model has written the ops, so that nobody has seen the text being typed. */
  isByModel: flag.optional(),
  /** Usually, similar texts get the same size. With this flag, only the texts that the ops name change. */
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
