/** What a site has kept under one key, as it lies in the page's storage. */
import { isPlainRecord, MIB } from "../../../../shared/index.ts";
import { t } from "../texts.ts";

export const SITE_KV_MAX_BYTES = MIB;

/** One that was deleted keeps its revision. */
export type SiteKvRecord = { readonly revision: number; readonly updatedAt: number } & (
  | { readonly deleted: true }
  | { readonly deleted: false; readonly value: unknown }
);

const byteLength = (text: string) => new TextEncoder().encode(text).length;

/** Fails for whatever JSON would drop or change without a word. */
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

/** A damaged record is left as it is: the person may still get at it. */
export function parseSiteKvRecord(stored: string): SiteKvRecord {
  try {
    const record = recordIn(stored);
    if (record) return record;
  } catch {
    // It is no JSON.
  }
  throw new Error(t.dataDamaged());
}
