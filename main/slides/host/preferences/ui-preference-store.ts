import { z } from "zod";
import { readJson, writeDurableJson } from "../../../../pptx-runtime/persistence/index.ts";
import { AsyncMutex } from "../../../../shared/index.ts";

const version = z.int().nonnegative();
const storedPreferences = z.object({
  schemaVersion: z.literal(1),
  autoSave: z.object({ enabled: z.boolean(), preferenceVersion: version, updatedAt: z.string() }),
});

export type AutoSavePolicy = Readonly<z.infer<typeof storedPreferences>["autoSave"]>;

const DEFAULT_POLICY: AutoSavePolicy = { enabled: true, preferenceVersion: 0, updatedAt: "" };

/** The editor's preferences. The file is read once; a change counts only when it has been written. */
export class PptxUiPreferenceStore {
  readonly #path: string;
  readonly #writes = new AsyncMutex();
  #policy: Promise<AutoSavePolicy> | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  async getAutoSave(): Promise<AutoSavePolicy> {
    this.#policy ??= readJson(this.#path).then(
      (stored) => storedPreferences.safeParse(stored).data?.autoSave ?? DEFAULT_POLICY,
    );
    return { ...(await this.#policy) };
  }

  setAutoSave(enabled: boolean): Promise<AutoSavePolicy> {
    return this.#writes.run(() => this.#change(enabled));
  }

  /** Refuses a change that was proposed on an outdated reading. */
  async setAutoSaveIfVersion(enabled: boolean, expectedVersion: number) {
    if (!version.safeParse(expectedVersion).success) {
      throw new Error("Auto-save preference version must be a non-negative safe integer");
    }
    return this.#writes.run(async () => {
      const stored = await this.getAutoSave();
      const accepted = stored.preferenceVersion === expectedVersion;
      return { accepted, policy: accepted ? await this.#change(enabled) : stored };
    });
  }

  async #change(enabled: boolean): Promise<AutoSavePolicy> {
    const stored = await this.getAutoSave();
    if (stored.enabled === enabled) return stored;
    const autoSave = { enabled, preferenceVersion: stored.preferenceVersion + 1, updatedAt: new Date().toISOString() };
    await writeDurableJson(this.#path, { schemaVersion: 1, autoSave });
    this.#policy = Promise.resolve(autoSave);
    return { ...autoSave };
  }
}
