/** Keeping the display awake while long tasks run. The choice outlasts the run. */
import type { SleepBlocker } from "@quorvel/desktop";
import { AsyncMutex } from "../../shared/index.ts";
import { logLack } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

export class SleepBlocking {
  readonly #host: ShellHost;
  /** Starting a blocker takes a while, and the last wish must win. */
  readonly #changes = new AsyncMutex();
  #blocker: SleepBlocker | undefined;

  constructor(host: ShellHost) {
    this.#host = host;
  }

  isPreventSleepEnabled(): boolean {
    return this.#blocker !== undefined;
  }

  /** False where the system can't be kept awake. */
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
      } else logLack(blocker);
      return blocker.ok;
    });
  }

  disablePreventSleep(): Promise<void> {
    return this.#changes.run(() => {
      this.stopPreventSleepForShutdown();
      this.#host.preferences.write("prevent-sleep-enabled", false);
    });
  }

  /** Leaves the preference, so that the next start restores the blocker. */
  stopPreventSleepForShutdown(): void {
    this.#blocker?.stop();
    this.#blocker = undefined;
  }

  async restorePreventSleepFromPrefs(): Promise<void> {
    if (this.#host.preferences.read("prevent-sleep-enabled") === true) await this.enablePreventSleep();
  }
}
