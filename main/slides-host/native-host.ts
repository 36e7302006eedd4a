import { startLiveMcp } from "./agents/live-mcp.ts";
import { assembleHost } from "./assembly.ts";
import * as gate from "./lifecycle/gate.ts";
import * as quit from "./lifecycle/quit.ts";
import { abandon, shutdown } from "./lifecycle/shutdown.ts";
import * as downgrade from "./recovery/downgrade.ts";
import { offerRecoveredWork } from "./recovery/offer.ts";
import type { SlidesHost, SlidesHostOptions } from "./state/host.ts";
import { openWindow, pickAndOpen } from "./windows/editor-window.ts";

/**
 * The main process's host of the slides editor; there is one for a process. Each method is the function of the same name
 * in the folder of its concern, less that function's first argument.
 */
export class PptxNativeHost {
  readonly #host: SlidesHost;

  constructor(options: SlidesHostOptions) {
    this.#host = assembleHost(options);
  }

  get editorCount(): number {
    return this.#host.editors.size;
  }

  // Editor windows
  readonly openWindow = this.#bind(openWindow);
  readonly pickAndOpen = this.#bind(pickAndOpen);

  // Unsaved work of earlier runs
  readonly offerRecoveredWork = this.#bind(offerRecoveredWork);
  readonly prepareRecoveryDowngrade = this.#bind(downgrade.prepareRecoveryDowngrade);
  readonly verifyRecoveryDowngradePreparation = this.#bind(downgrade.verifyRecoveryDowngradePreparation);

  // Agents
  readonly startLiveMcp = this.#bind(startLiveMcp);

  // A quit, step by step, for a caller that asks the questions itself
  readonly beginLifecycle = this.#bind(gate.beginLifecycle);
  readonly continueLifecycle = this.#bind(gate.continueLifecycle);
  readonly resolveLifecycle = this.#bind(gate.resolveLifecycle);
  readonly cancelLifecycle = this.#bind(gate.cancelLifecycle);
  readonly commitLifecycle = this.#bind(shutdown);

  // A quit with the host's own questions
  readonly prepareQuit = this.#bind(quit.prepareQuit);
  readonly cancelPreparedQuit = this.#bind(quit.cancelPreparedQuit);
  readonly shutdown = this.#bind(shutdown);
  readonly dispose = this.#bind(quit.dispose);

  // The browser has died
  readonly abandon = this.#bind(abandon);

  #bind<Args extends unknown[], Result>(operation: (host: SlidesHost, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#host, ...args);
  }
}
