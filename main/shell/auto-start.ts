/**
 * Starts the program at login. The system's setting decides. The preference only stores the last choice in this
 * program.
 */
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

  /**
   * Restores the system's entry if it is missing or belongs to an earlier installation. Returns whether that was
   * necessary.
   */
  repairAutoStartIfEnabled(): Promise<boolean> {
    return this.#changes.run(async () => {
      if (this.#preferences.read("auto-start") !== true || (await this.#item.isEnabled())) return false;
      await this.#item.setEnabled(true);
      return true;
    });
  }
}
