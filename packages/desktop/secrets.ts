/**
 * The exports for programs without a window that encrypt data with a key in the system's key store. They don't start a
 * browser.
 */
import { obtainKey } from "./system/key-store.ts";
import { StringCipher } from "./system/string-cipher.ts";

export type { StringCipher };

/** Opens the system's key store. Undefined if there is none, or it can't be opened. */
export async function openStringCipher(appName: string, userDataFolder: string): Promise<StringCipher | undefined> {
  const key = await obtainKey(appName, userDataFolder);
  return key && new StringCipher(key);
}
