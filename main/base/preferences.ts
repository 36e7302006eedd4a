/** The desktop's preferences, in one small file. */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { renameSync } from "@quorvel/service-host/held-files";
import { readJsonSync } from "@quorvel/service-host/small-files";
import { isPlainRecord, orElse } from "../../shared/index.ts";

type PreferenceKey =
  | "close-action"
  | "hide-to-tray-hinted"
  | "font-scale"
  | "prevent-sleep-enabled"
  | "auto-start"
  | "uiLocale"
  | "window-placement"
  | "tray-notify-cache-repaired"
  | "desktop-pet-enabled"
  | "desktop-pet-intro-completed-v1"
  | "desktop-pet-placement";

export class Preferences {
  readonly #path: string;

  constructor(userDataFolder: string) {
    this.#path = join(userDataFolder, "desktop-prefs.json");
  }

  /**
   * Returns the stored value, which may have any type: callers treat one of the wrong type as unset. If the file can't
   * be read, all preferences are unset.
   */
  read(key: PreferenceKey): unknown {
    return orElse(() => this.#all()[key], undefined);
  }

  /** Writes a preference. Throws if that would lose the other preferences. */
  write(key: PreferenceKey, value: boolean | number | string | object): void {
    const temporary = `${this.#path}.${process.pid}.tmp`;
    mkdirSync(dirname(this.#path), { recursive: true });
    writeFileSync(temporary, JSON.stringify({ ...this.#all(), [key]: value }, null, 2), { mode: 0o600, flush: true });
    renameSync(temporary, this.#path);
  }

  #all(): Record<string, unknown> {
    const stored = readJsonSync(this.#path);
    return isPlainRecord(stored) ? stored : {};
  }
}
