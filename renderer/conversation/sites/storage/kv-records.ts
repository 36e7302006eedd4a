/** The stored form of a value that a site keeps under a key. */
import { isPlainRecord, MIB } from "../../../../shared/index.ts";
import { t } from "../texts.ts";

export const SITE_KV_MAX_BYTES = MIB;

/** The record of a deleted value stays, with its revision. */
export type SiteKvRecord = { readonly revision: number; readonly updatedAt: number } & (
  | { readonly deleted: true }
  | { readonly deleted: false; readonly value: unknown }
);

const byteLength = (text: string) => new TextEncoder().encode(text).length;

/** Throws for values that JSON would silently drop or change. */
function check(value: unknown, path: readonly object[] = []): void {
  if (value === null || typeof value === "string" || typeof value === "boolean" || Number.isFinite(value)) return;
  if (typeof value !== "object" || path.includes(value)) throw new Error(t.notJson());
  if (!Array.isArray(value) && !isPlainRecord(value)) throw new Error(t.notPlain());
  if (Object.getOwnPropertySymbols(value).length > 0) throw new Error(t.notJson());
  const members = Object.entries(Object.getOwnPropertyDescriptors(value)).filter(([, { enumerable }]) => enumerable);
  for (const [, member] of members) {
    if (!("value" in member)) throw new Error(t.notPlain());
    check(member.value, [...path, value]);
  }
  const isWhole = (list: readonly unknown[]) =>
    members.length === list.length && members.every(([key], index) => key === String(index));
  if (Array.isArray(value) && !isWhole(value)) throw new Error(t.sparse());
}

export function serializeSiteKvValue(value: unknown): string {
  check(value);
  const text = JSON.stringify(value);
  if (byteLength(text) > SITE_KV_MAX_BYTES) throw new Error(t.tooMuchData());
  return text;
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

function recordIn(stored: string): SiteKvRecord | undefined {
  if (byteLength(stored) > SITE_KV_MAX_BYTES) return undefined;
  const read: unknown = JSON.parse(stored);
  if (!isPlainRecord(read)) return undefined;
  const { deleted, revision, updatedAt, value } = read;
  if (!isCount(revision) || revision < 1 || revision === Number.MAX_SAFE_INTEGER || !isCount(updatedAt))
    return undefined;
  const keys = Object.keys(read).sort().join();
  if (deleted === true) return keys === "deleted,revision,updatedAt" ? { deleted, revision, updatedAt } : undefined;
  if (deleted !== false || keys !== "deleted,revision,updatedAt,value" || value === null) return undefined;
  return { deleted, revision, updatedAt, value };
}

/** Reads a record. A damaged one throws and isn't removed, because the person may still be able to recover it. */
export function parseSiteKvRecord(stored: string): SiteKvRecord {
  try {
    const record = recordIn(stored);
    if (record) return record;
  } catch {
    // The text isn't JSON.
  }
  throw new Error(t.dataDamaged());
}
