/** Starting at login. The system's entry is the truth; the preference remembers the last choice made here. */
import type { LoginItem } from "@quorvel/desktop";
import { AsyncMutex } from "../../shared/index.ts";
import type { Preferences } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

export class AutoStart {
  readonly #item: LoginItem;
  readonly #preferences: Preferences;
  readonly #changes = new AsyncMutex();

  constructor({ app, installation, preferences }: Pick<ShellHost, "app" | "installation" | "preferences">) {
    const system = process.env.QUORVEL_AUTOSTART_BACKEND === "registry" ? "win32" : installation.system;
    this.#item = app.system.loginItem(installation.launchCommand, system);
    this.#preferences = preferences;
  }

  isAutoStartEnabled(): Promise<boolean> {
    return this.#changes.run(() => this.#item.isEnabled());
  }

  setAutoStartEnabled(enabled: boolean): Promise<void> {
    return this.#changes.run(async () => {
      await this.#item.setEnabled(enabled);
      this.#preferences.write("auto-start", enabled);
    });
  }

  /** Restores an entry that was removed, or that names an earlier installation. Returns whether it had to. */
  repairAutoStartIfEnabled(): Promise<boolean> {
    return this.#changes.run(async () => {
      if (this.#preferences.read("auto-start") !== true || (await this.#item.isEnabled())) return false;
      await this.#item.setEnabled(true);
      return true;
    });
  }
}
