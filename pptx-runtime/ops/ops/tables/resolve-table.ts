import type { OpContext, OpRecord } from "../../op.ts";
import { type ElementTarget, resolveElement } from "../../targets.ts";

/** Only a table that stands on a slide itself can be edited, none in a group or on a layout. */
export function resolveTable(ctx: OpContext, op: OpRecord): ElementTarget<"table"> {
  return resolveElement(ctx, op, { types: ["table"] });
}
