/** The eight control messages: opening, querying and closing the presentation of a view. */
import { z } from "zod";
import { type DocumentBinding, identityFields, parserOf, token } from "./binding.ts";

export interface SlidesIpcError {
  readonly code: string;
  readonly message: string;
}

export type SlidesIpcResult<Value = unknown> =
  { readonly ok: true; readonly value: Value } | { readonly ok: false; readonly error: SlidesIpcError };

export function failure(code: string, message: string): SlidesIpcResult<never> {
  return { ok: false, error: { code, message } };
}

export interface NativeOpenResult extends DocumentBinding {
  readonly slideCount: number;
}

const slideIndex = z.int().min(0).max(9_999);
const handle = z.string().regex(/^access-close:[A-Za-z0-9-]{1,128}$/);

const bound = <Fields extends z.ZodRawShape>(fields: Fields) => z.strictObject({ ...identityFields, ...fields });

const viewPatchSchema = z
  .object({
    page: slideIndex,
    zoom: z.number().min(0.05).max(16),
    selectedIds: z.array(z.string().max(512)).max(10_000),
    selectedSlideIds: z.array(token).max(10_000),
  })
  .partial();

export type ViewPatch = z.infer<typeof viewPatchSchema>;

const continueActionSchema = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("reevaluate") }),
  z.strictObject({ kind: z.literal("wait"), timeoutMs: z.int().min(0).max(60_000) }),
  z.strictObject({
    kind: z.literal("cancel-operations"),
    operationIds: z
      .array(z.string().regex(/^[\w:-]{1,256}$/))
      .min(1)
      .max(100),
  }),
]);

export const parseEmpty = parserOf(z.strictObject({}));
export const parseBindingOnly = parserOf(bound({}));
export const parseOpen = parserOf(
  z.strictObject({ pathGrant: z.string().regex(/^grant:[\w-]{1,240}$/), fitWidthPx: z.number().min(320).max(4096) }),
);
export const parseQuery = parserOf(
  z.union([
    bound({ kind: z.literal("full-state") }),
    bound({ kind: z.literal("document-status") }),
    bound({ kind: z.literal("slide"), slideIndex }),
    bound({ kind: z.literal("slide"), slideId: token }),
  ]),
);
export const parseViewPatch = parserOf(bound(viewPatchSchema.shape));
export const parseBeginClose = parserOf(bound({ reason: z.literal("window-closed") }));
export const parseResolveClose = parserOf(bound({ handle, decision: z.enum(["save", "discard"]) }));
export const parseContinueClose = parserOf(bound({ handle, action: continueActionSchema }));
export const parseHandle = parserOf(bound({ handle }));
