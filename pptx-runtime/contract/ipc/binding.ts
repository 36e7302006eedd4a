/** The presentation that a view shows, and the ids that are sent with messages about it. */
import { z } from "zod";

export const index = z.int().min(0);
export const ordinal = z.int().min(1);
export const token = z.string().min(1).max(256);
export const digest = z.string().regex(/^[0-9a-f]{64}$/);
export const viewEpoch = z.string().regex(/^view-epoch:[\w-]{16,240}$/);

export function prefixedUuid(prefix: string) {
  return z.string().regex(new RegExp(`^${prefix}:[0-9a-f-]{36}$`));
}

/** The ids of a binding. Each generation is used only once in a process, so it distinguishes the bindings of a view. */
export const identityFields = { documentId: token, bindingGeneration: ordinal };

export interface BindingIdentity {
  readonly documentId: string;
  readonly bindingGeneration: number;
}

export interface DocumentVersion {
  readonly revision: number;
  readonly stateId: string;
}

export interface DocumentBinding extends BindingIdentity, DocumentVersion {}

export const documentBindingSchema = z.object({ ...identityFields, revision: index, stateId: z.string() });

/** What a page shows when it sends a request, as `ShownDeck`. The request names slides by their places there. */
export const shownDeck = z.strictObject({ revision: index, slideIds: z.array(token).max(10_000).readonly() });

export function isSameBinding(one: BindingIdentity | undefined, other: BindingIdentity): boolean {
  return one?.documentId === other.documentId && one.bindingGeneration === other.bindingGeneration;
}

/** Creates a parser, which returns the record, or undefined without a reason. */
export function parserOf<Parsed>(schema: z.ZodType<Parsed>): (value: unknown) => Parsed | undefined {
  return (value) => schema.safeParse(value).data;
}

export function isViewEpoch(value: unknown): boolean {
  return viewEpoch.safeParse(value).success;
}
