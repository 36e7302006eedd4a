import { type HostedEditorHost, snapshotAndSubscribe } from "../../editor-surface/index.ts";
import { describeView } from "./agents/calls.ts";
import * as capabilities from "./agents/capabilities.ts";
import { startLiveMcp } from "./agents/live-mcp.ts";
import * as requests from "./agents/requests.ts";
import * as threads from "./agents/threads.ts";
import { assembleHost } from "./assembly.ts";
import { isFactCheckCurrent } from "./fact-check/sources.ts";
import { start } from "./lifecycle/start.ts";
import * as stopping from "./lifecycle/stop.ts";
import { setTheme } from "./lifecycle/surroundings.ts";
import { getHostedActivity, settleHostedEditor } from "./reclaim/activity.ts";
import { setHostedReclaiming } from "./reclaim/attempt.ts";
import * as finishing from "./reclaim/finishing.ts";
import { offerRecoveredWork } from "./recovery/offer.ts";
import type { WorkbookHost, XlsxHostOptions } from "./state/host.ts";
import * as closing from "./surface/closing.ts";
import { showIfOpen } from "./surface/opened-again.ts";
import * as opening from "./surface/opening.ts";
import * as placement from "./surface/placement.ts";
import { recover } from "./surface/rebuilding.ts";
import { destroyHostedEditor } from "./surface/release.ts";

/**
 * The host of the workbook editor in the main process, which has only one. Each method is the function of the same name
 * in the folder of its concern, without that function's first argument.
 */
export class XlsxNativeHost implements HostedEditorHost {
  readonly #host: WorkbookHost;

  constructor(options: XlsxHostOptions) {
    this.#host = assembleHost(options);
  }

  // Start and stop
  readonly start = this.#bind(start);
  readonly offerRecoveredWork = this.#bind(offerRecoveredWork);
  readonly unsavedNames = this.#bind(stopping.unsavedNames);
  readonly stop = this.#bind(stopping.stop);
  readonly abandon = this.#bind(stopping.abandon);
  readonly pauseForQuit = this.#bind(stopping.pauseForQuit);
  readonly resumeAfterQuitCancellation = this.#bind(stopping.resumeAfterQuitCancellation);
  readonly markShuttingDown = this.#bind(stopping.markShuttingDown);

  // Workbooks, as the surface manager uses them
  readonly registerShellWindow = this.#bind(placement.registerShellWindow);
  readonly showIfOpen = this.#bind(showIfOpen);
  readonly issueHostedOpenGrant = this.#bind(opening.issueHostedOpenGrant);
  readonly revokeHostedOpenGrant = this.#bind(opening.revokeHostedOpenGrant);
  readonly prepareNextView = this.#bind(placement.prepareNextView);
  readonly createHostedEditor = this.#bind(opening.createHostedEditor);
  readonly snapshotAndSubscribe = this.#bind(snapshotAndSubscribe);
  readonly setHostedBounds = this.#bind(placement.setHostedBounds);
  readonly setHostedVisible = this.#bind(placement.setHostedVisible);
  readonly focusHostedEditor = this.#bind(placement.focusHostedEditor);
  readonly pressSave = this.#bind(placement.pressSave);
  readonly setHostedReclaiming = this.#bind(setHostedReclaiming);
  readonly getHostedActivity = this.#bind(getHostedActivity);
  readonly settleHostedEditor = this.#bind(settleHostedEditor);
  readonly flushHostedEditor = this.#bind(closing.flushHostedEditor);
  readonly beginClose = this.#bind(closing.beginClose);
  readonly resolveClose = this.#bind(finishing.resolveClose);
  readonly continueClose = this.#bind(finishing.continueClose);
  readonly cancelClose = this.#bind(finishing.cancelClose);
  readonly destroyHostedEditor = this.#bind(destroyHostedEditor);
  readonly recover = this.#bind(recover);

  // Exchange with the conversation
  readonly isFactCheckCurrent = this.#bind(isFactCheckCurrent);
  readonly setTheme = this.#bind(setTheme);

  // Agents
  readonly bindAgentThread = this.#bind(threads.bindAgentThread);
  readonly bindAgentThreadToHost = this.#bind(threads.bindAgentThreadToHost);
  readonly activateThreadBinding = this.#bind(threads.activateThreadBinding);
  readonly getHostedOwnerThread = this.#bind(threads.getHostedOwnerThread);
  readonly describeView = this.#bind(describeView);
  readonly issueCapability = this.#bind(capabilities.issueCapability);
  readonly resolveCapability = this.#bind(capabilities.resolveCapability);
  readonly releaseCapability = this.#bind(capabilities.releaseCapability);
  readonly dispatchAgentRequest = this.#bind(requests.dispatchAgentRequest);
  readonly startLiveMcp = this.#bind(startLiveMcp);

  #bind<Args extends unknown[], Result>(operation: (host: WorkbookHost, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#host, ...args);
  }
}
