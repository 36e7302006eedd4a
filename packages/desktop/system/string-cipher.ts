/** Encrypts texts for storage. The result has a version byte, the nonce, the text in AES-256-GCM and its tag. */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { DesktopError } from "../base/errors.ts";

const VERSION = Uint8Array.of(1);
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export class StringCipher {
  readonly ok = true;
  readonly #key: Uint8Array;

  /** @internal */
  constructor(key: Uint8Array) {
    this.#key = key;
  }

  encrypt(text: string): Uint8Array {
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv("aes-256-gcm", this.#key, nonce).setAAD(VERSION);
    return Buffer.concat([VERSION, nonce, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()]);
  }

  /** Decrypts a text. Throws if the bytes were changed, or encrypted with another key. */
  decrypt(bytes: Uint8Array): string {
    const textStart = VERSION.length + NONCE_BYTES;
    try {
      const nonce = bytes.subarray(VERSION.length, textStart);
      const decipher = createDecipheriv("aes-256-gcm", this.#key, nonce, { authTagLength: TAG_BYTES });
      decipher.setAAD(bytes.subarray(0, VERSION.length)).setAuthTag(bytes.subarray(-TAG_BYTES));
      return Buffer.concat([decipher.update(bytes.subarray(textStart, -TAG_BYTES)), decipher.final()]).toString();
    } catch (cause) {
      throw new DesktopError("DESKTOP_DECRYPTION_FAILED", "The bytes cannot be decrypted", { cause });
    }
  }
}
