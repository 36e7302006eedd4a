/**
 * Stores providers' keys, encrypted by the system. A page gets a placeholder instead of a key, and sends it back to
 * keep the key.
 */
import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import { writeDurableJson } from "../../../../machine/index.ts";
import { CREDENTIAL_SENTINEL_PREFIX } from "../../../../pptx-runtime/contract/index.ts";
import { CodedError, orElse } from "../../../../shared/index.ts";

interface StringEncryption {
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

/**
 * Returns the system's encryption, or undefined if the system can't store keys. It is only called when a key is read or
 * written, since the system may ask the person.
 */
export type EncryptionSource = () => Promise<StringEncryption | undefined>;

/** An error whose message contains no secret, so that the page can show it. */
export class PptxAiCredentialError extends CodedError<
  "AI_CREDENTIAL_MISMATCH" | "AI_CREDENTIAL_SENTINEL_REFUSED" | "AI_CREDENTIAL_ENCRYPTION_UNAVAILABLE"
> {}

const entrySchema = z.object({ version: z.int().min(1), last4: z.string().max(4), ciphertext: z.string().min(1) });
const fileSchema = z
  .object({ settingsRevision: z.int().min(0).catch(0), providers: z.record(z.string(), z.unknown()) })
  .catch({ settingsRevision: 0, providers: {} });

type Entry = z.infer<typeof entrySchema>;

export function sentinelOf({ version, last4 }: Omit<Entry, "ciphertext">): string {
  return `${CREDENTIAL_SENTINEL_PREFIX}${version}:${last4}`;
}

/**
 * Reads and writes the file of keys. It contains the revision of the settings with which it was written, and reading
 * fails if another revision is expected.
 */
export class PptxCredentialBroker {
  constructor(
    private readonly path: string,
    private readonly encryption: EncryptionSource,
  ) {}

  /** Returns a provider's key. Empty if there is none or it can't be decrypted. */
  async get(provider: string, expectedRevision?: number): Promise<string> {
    const entry = (await this.#read(expectedRevision)).get(provider);
    return entry ? this.#decrypt(entry.ciphertext) : "";
  }

  async publicSentinels(expectedRevision?: number): Promise<Record<string, string>> {
    const entries = await this.#read(expectedRevision);
    return Object.fromEntries([...entries].map(([provider, entry]) => [provider, sentinelOf(entry)]));
  }

  /**
   * Changes the keys. Each value is a new key, the provider's placeholder, or empty. A provider that isn't named loses
   * its key.
   */
  async update(values: Readonly<Record<string, string>>, settingsRevision = 0): Promise<void> {
    const current = await this.#read();
    let version = Math.max(0, ...[...current.values()].map((entry) => entry.version));
    const providers: Record<string, Entry> = {};
    for (const [provider, value] of Object.entries(values)) {
      if (value.startsWith(CREDENTIAL_SENTINEL_PREFIX)) providers[provider] = keptEntry(current, provider, value);
      else if (value)
        providers[provider] = { version: ++version, last4: value.slice(-4), ciphertext: await this.#encrypt(value) };
    }
    await writeDurableJson(this.path, { schemaVersion: 3, settingsRevision, providers });
  }

  async #read(expectedRevision?: number): Promise<Map<string, Entry>> {
    const { settingsRevision, providers } = fileSchema.parse(await readJson(this.path));
    if ((expectedRevision ?? settingsRevision) !== settingsRevision) {
      throw new PptxAiCredentialError("AI_CREDENTIAL_MISMATCH", "AI credential/settings revision mismatch");
    }
    const entries = new Map<string, Entry>();
    for (const [provider, stored] of Object.entries(providers)) {
      const entry = typeof stored === "string" ? await this.#olderEntry(stored) : entrySchema.safeParse(stored).data;
      if (entry) entries.set(provider, entry);
    }
    return entries;
  }

  /** Reads an entry of an earlier build, which only consists of the encrypted key. */
  async #olderEntry(ciphertext: string): Promise<Entry | undefined> {
    const key = await this.#decrypt(ciphertext);
    return key ? { version: 1, last4: key.slice(-4), ciphertext } : undefined;
  }

  async #decrypt(ciphertext: string): Promise<string> {
    const cipher = await this.encryption();
    return orElse(() => cipher?.decrypt(Buffer.from(ciphertext, "base64")), undefined) ?? "";
  }

  async #encrypt(key: string): Promise<string> {
    const cipher = await this.encryption();
    if (cipher) return Buffer.from(cipher.encrypt(key)).toString("base64");
    const message = "OS credential encryption is unavailable; AI secrets were not saved";
    throw new PptxAiCredentialError("AI_CREDENTIAL_ENCRYPTION_UNAVAILABLE", message);
  }
}

function keptEntry(current: ReadonlyMap<string, Entry>, provider: string, sentinel: string): Entry {
  const own = current.get(provider);
  if (own && sentinelOf(own) === sentinel) return own;
  const [owner] = [...current].find(([, entry]) => sentinelOf(entry) === sentinel) ?? [];
  throw new PptxAiCredentialError(
    "AI_CREDENTIAL_SENTINEL_REFUSED",
    owner
      ? `Credential sentinel belongs to ${owner}, not ${provider}`
      : `Credential sentinel for ${provider} is malformed or stale`,
  );
}
