import { readJson } from "@quorvel/service-host/small-files";
import { z } from "zod";
import { writeDurableJson } from "../../../../machine/index.ts";
import { AsyncMutex } from "../../../../shared/index.ts";
import { logHost } from "../state/log.ts";

const version = z.int().nonnegative();
const storedPreferences = z.object({
  schemaVersion: z.literal(1),
  autoSave: z.object({ enabled: z.boolean(), preferenceVersion: version, updatedAt: z.string() }),
});

export type AutoSavePolicy = Readonly<z.infer<typeof storedPreferences>["autoSave"]>;

const DEFAULT_POLICY: AutoSavePolicy = { enabled: true, preferenceVersion: 0, updatedAt: "" };
/**
 * The policy for as long as the preference can't be read. Autosave is off then: if the person has switched it off,
 * their file must not be overwritten just because a virus scanner has locked the preference.
 */
const UNKNOWN_POLICY: AutoSavePolicy = { ...DEFAULT_POLICY, enabled: false };

/** The editor's preferences. The file is read once, and a change only becomes effective when it has been written. */
export class PptxUiPreferenceStore {
  readonly #path: string;
  readonly #writes = new AsyncMutex();
  #policy: AutoSavePolicy | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  getAutoSave(): Promise<AutoSavePolicy> {
    return this.#read().catch((error) => {
      logHost(`the autosave preference could not be read: ${error}`, "WARN");
      return UNKNOWN_POLICY;
    });
  }

  async #read(): Promise<AutoSavePolicy> {
    this.#policy ??= storedPreferences.safeParse(await readJson(this.#path)).data?.autoSave ?? DEFAULT_POLICY;
    return { ...this.#policy };
  }

  setAutoSave(enabled: boolean): Promise<AutoSavePolicy> {
    return this.#writes.run(() => this.#change(enabled));
  }

  /**
   * Changes the autosave preference. Refused if the page has proposed the change on the basis of an outdated version.
   */
  async setAutoSaveIfVersion(enabled: boolean, expectedVersion: number) {
    if (!version.safeParse(expectedVersion).success) {
      throw new Error("Auto-save preference version must be a non-negative safe integer");
    }
    return this.#writes.run(async () => {
      const stored = await this.#read();
      const accepted = stored.preferenceVersion === expectedVersion;
      return { accepted, policy: accepted ? await this.#change(enabled) : stored };
    });
  }

  async #change(enabled: boolean): Promise<AutoSavePolicy> {
    const stored = await this.#read();
    if (stored.enabled === enabled) return stored;
    const autoSave = { enabled, preferenceVersion: stored.preferenceVersion + 1, updatedAt: new Date().toISOString() };
    await writeDurableJson(this.#path, { schemaVersion: 1, autoSave });
    this.#policy = autoSave;
    return { ...autoSave };
  }
}
