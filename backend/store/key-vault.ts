import type { StringCipher } from "@quorvel/desktop/secrets";
import type { Store } from "./store.ts";

/** Stores the providers' keys by account. They are only written to disk if they can be encrypted. */
export class KeyVault {
  readonly #store: Store;
  readonly #openCipher: () => Promise<StringCipher | undefined>;
  readonly #known = new Map<string, string>();
  #opened: Promise<StringCipher | undefined> | undefined;

  constructor(store: Store, openCipher: () => Promise<StringCipher | undefined>) {
    this.#store = store;
    this.#openCipher = openCipher;
  }

  /**
   * Unlocks the keys. This is only done when they are needed, since the system may ask the person. The answered keys
   * can be read synchronously.
   */
  async unlock(): Promise<UnlockedKeys> {
    this.#opened ??= this.#openCipher();
    const cipher = await this.#opened;
    return {
      persist: cipher !== undefined,
      read: (accountRef) => this.#known.get(accountRef) ?? (cipher && this.#decrypt(cipher, accountRef)),
      keep: (accountRef, key) => {
        if (cipher)
          this.#store.run("INSERT OR REPLACE INTO provider_keys VALUES (?, ?)", accountRef, cipher.encrypt(key));
        this.#known.set(accountRef, key);
      },
    };
  }

  /** Tells whether a key is stored, without asking the system for it. Keys that can't be decrypted any more count, too. */
  has(accountRef: string): boolean {
    const stored = () => this.#store.values("SELECT 1 FROM provider_keys WHERE account_ref = ?", accountRef);
    return this.#known.has(accountRef) || stored().length > 0;
  }

  forget(accountRef: string): void {
    this.#store.run("DELETE FROM provider_keys WHERE account_ref = ?", accountRef);
    this.#known.delete(accountRef);
  }

  #decrypt(cipher: StringCipher, accountRef: string): string | undefined {
    const [encrypted] = this.#store.values("SELECT encrypted FROM provider_keys WHERE account_ref = ?", accountRef);
    try {
      return encrypted instanceof Uint8Array ? cipher.decrypt(encrypted) : undefined;
    } catch {
      // The data were copied from another computer, so the person has to enter the key again.
      return undefined;
    }
  }
}

export interface UnlockedKeys {
  /** The keys are kept when the backend stops. */
  readonly persist: boolean;
  read(accountRef: string): string | undefined;
  keep(accountRef: string, key: string): void;
}
