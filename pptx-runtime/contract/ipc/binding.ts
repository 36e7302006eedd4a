/** Which presentation a view shows, and the identifiers that travel with it. */
import { z } from "zod";

export const index = z.int().min(0);
export const ordinal = z.int().min(1);
export const token = z.string().min(1).max(256);
export const digest = z.string().regex(/^[0-9a-f]{64}$/);
export const viewEpoch = z.string().regex(/^view-epoch:[\w-]{16,240}$/);

export function prefixedUuid(prefix: string) {
  return z.string().regex(new RegExp(`^${prefix}:[0-9a-f-]{36}$`));
}

/** A generation is never handed out twice in one process, so it tells one binding of a view from the next. */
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

export function isSameBinding(one: BindingIdentity | undefined, other: BindingIdentity): boolean {
  return one?.documentId === other.documentId && one.bindingGeneration === other.bindingGeneration;
}

/** A parser that answers the record or nothing, and never says which check failed. */
export function parserOf<Parsed>(schema: z.ZodType<Parsed>): (value: unknown) => Parsed | undefined {
  return (value) => schema.safeParse(value).data;
}

export function isViewEpoch(value: unknown): boolean {
  return viewEpoch.safeParse(value).success;
}
