/** Keeps the display awake while long tasks run. The choice is stored for later runs. */
import type { SleepBlocker } from "@quorvel/desktop";
import { AsyncMutex } from "../../shared/index.ts";
import { logUnsupported } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

export class SleepBlocking {
  readonly #host: ShellHost;
  /**
   * Runs changes one after another. Starting a blocker takes a while, and the last choice must be the one that remains.
   */
  readonly #changes = new AsyncMutex();
  #blocker: SleepBlocker | undefined;

  constructor(host: ShellHost) {
    this.#host = host;
  }

  isPreventSleepEnabled(): boolean {
    return this.#blocker !== undefined;
  }

  /** Keeps the display awake. False if the system doesn't support that. */
  enablePreventSleep(): Promise<boolean> {
    return this.#changes.run(async () => {
      if (this.#blocker) return true;
      const blocker = await this.#host.app.system.power.blockSleep();
      if (blocker.ok) {
        this.#blocker = blocker;
        void blocker.ended.then(() => {
          if (this.#blocker === blocker) this.#blocker = undefined;
        });
        this.#host.preferences.write("prevent-sleep-enabled", true);
      } else logUnsupported(blocker);
      return blocker.ok;
    });
  }

  disablePreventSleep(): Promise<void> {
    return this.#changes.run(() => {
      this.stopPreventSleepForShutdown();
      this.#host.preferences.write("prevent-sleep-enabled", false);
    });
  }

  /** Stops the blocker but keeps the preference, so that the next start restores it. */
  stopPreventSleepForShutdown(): void {
    this.#blocker?.stop();
    this.#blocker = undefined;
  }

  async restorePreventSleepFromPrefs(): Promise<void> {
    if (this.#host.preferences.read("prevent-sleep-enabled") === true) await this.enablePreventSleep();
  }
}
