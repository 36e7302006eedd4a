/** All ops by their names. A family of ops is one module under `ops/`, and is listed here. */
import { SUPPORTED_OPS } from "./catalogue/listings.ts";
import type { OpName } from "./catalogue/op-docs.ts";
import { GuidedError } from "./guided-error.ts";
import type { MutationScope, RegisteredOp } from "./op.ts";
import { APPEARANCE_OPS } from "./ops/appearance.ts";
import { ARRANGEMENT_OPS } from "./ops/arrangement.ts";
import { CHART_OPS } from "./ops/charts/chart-ops.ts";
import { DECK_OPS } from "./ops/deck/deck-ops.ts";
import { SECTION_OPS } from "./ops/deck/section-ops.ts";
import { THEME_OPS } from "./ops/deck/theme-ops.ts";
import { EFFECT_OPS } from "./ops/effects.ts";
import { GEOMETRY_OPS } from "./ops/geometry.ts";
import { INSERT_OPS } from "./ops/insert/insert-ops.ts";
import { PAINT_OPS } from "./ops/paint.ts";
import { PLACEMENT_OPS } from "./ops/placement.ts";
import { SLIDE_LIST_OPS } from "./ops/slides/slide-list-ops.ts";
import { SLIDE_PROPERTY_OPS } from "./ops/slides/slide-property-ops.ts";
import { TABLE_OPS } from "./ops/tables/table-ops.ts";
import { TEXT_OPS } from "./ops/text.ts";

const OPS: Readonly<Record<OpName, RegisteredOp>> = {
  ...TEXT_OPS,
  ...PLACEMENT_OPS,
  ...ARRANGEMENT_OPS,
  ...GEOMETRY_OPS,
  ...PAINT_OPS,
  ...APPEARANCE_OPS,
  ...EFFECT_OPS,
  ...INSERT_OPS,
  ...TABLE_OPS,
  ...CHART_OPS,
  ...SLIDE_LIST_OPS,
  ...SLIDE_PROPERTY_OPS,
  ...DECK_OPS,
  ...SECTION_OPS,
  ...THEME_OPS,
};

export const REGISTRY: ReadonlyMap<string, RegisteredOp> = new Map(Object.entries(OPS));

export function lookup(name: string): RegisteredOp {
  const registered = REGISTRY.get(name);
  if (registered) return registered;
  throw new GuidedError(`unknown op "${name}". Supported ops: [${SUPPORTED_OPS.join(", ")}].`);
}

export const OP_DOCUMENT_MUTATION_SCOPES: ReadonlyMap<string, MutationScope> = new Map(
  [...REGISTRY].map(([name, { scope }]) => [name, scope]),
);

/** The scope of an op. Unknown names have the widest one. */
export function opDocumentMutationScope(name: string): MutationScope {
  return OP_DOCUMENT_MUTATION_SCOPES.get(name) ?? "global";
}
