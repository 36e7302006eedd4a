/** The database, the settings that exist only once, and the encrypted keys. */
export { KeyVault, type UnlockedKeys } from "./key-vault.ts";
export { readPreference, writePreference } from "./preferences.ts";
export { isDamaged } from "./salvage.ts";
export { Store } from "./store.ts";
export { newThread, type StoredThread } from "./thread-record.ts";
