/**
 * Manages accounts with providers: an address and a key each. An account is deleted with the last model that uses it.
 */
import { randomUUID } from "node:crypto";
import { type Backend, refuse } from "../base/index.ts";
import type { UnlockedKeys } from "../store/index.ts";
import { allModels, keyOf, type StoredModel } from "./models.ts";

const SUFFIX_LENGTH = 4;
/** The minimum length of a key whose last characters are shown. They would reveal too much of a shorter one. */
const MIN_LENGTH_FOR_SUFFIX = 16;

type Account = Pick<StoredModel, "accountRef" | "baseUrl" | "apiKeySuffix" | "hasKey">;

export function isOfAccount(keys: UnlockedKeys, model: StoredModel, baseUrl: string, apiKey: string): boolean {
  return model.baseUrl === tidyUrl(baseUrl) && keyOf(keys, model) === apiKey;
}

/** Returns the account for an address and a key. It is created if there is none. */
export function obtainAccount(backend: Backend, keys: UnlockedKeys, baseUrl: string, apiKey: string): Account {
  const known = allModels(backend).find((model) => isOfAccount(keys, model, baseUrl, apiKey));
  const accountRef = known?.accountRef ?? randomUUID();
  if (apiKey) keys.keep(accountRef, apiKey);
  return { accountRef, baseUrl: tidyUrl(baseUrl), apiKeySuffix: suffixOf(apiKey), hasKey: apiKey !== "" };
}

/** Restores a lost key. It is used for all models that had the same one. */
export function restoreLostKey(keys: UnlockedKeys, model: StoredModel, baseUrl: string, apiKey: string): void {
  const isSame = model.baseUrl === tidyUrl(baseUrl) && model.apiKeySuffix === suffixOf(apiKey);
  if (apiKey && isSame && keyOf(keys, model) === undefined) keys.keep(model.accountRef, apiKey);
}

export function dropUnusedAccount(backend: Backend, accountRef: string): void {
  if (!allModels(backend).some((model) => model.accountRef === accountRef)) backend.keys.forget(accountRef);
}

/** A stored key is never sent to another host than the one it was entered for: that would be a way to read it. */
export function storedKeyFor(keys: UnlockedKeys, model: StoredModel, baseUrl: string): string {
  const staysHome = !model.hasKey || new URL(baseUrl).origin === new URL(model.baseUrl).origin;
  return (staysHome ? keyOf(keys, model) : undefined) ?? refuse("MODEL_KEY_REQUIRED");
}

function tidyUrl(url: string): string {
  return url.trim().replace(/\/+$/, "");
}

function suffixOf(apiKey: string): string {
  return apiKey.length >= MIN_LENGTH_FOR_SUFFIX ? apiKey.slice(-SUFFIX_LENGTH) : "";
}
