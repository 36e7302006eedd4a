import { type HostedEditorHost, snapshotAndSubscribe } from "../../editor-surface/index.ts";
import { startLiveMcp } from "./agents/live-mcp.ts";
import { assembleHost } from "./assembly.ts";
import { pressSave } from "./input/menu-keys.ts";
import * as gate from "./lifecycle/gate.ts";
import * as quit from "./lifecycle/quit.ts";
import { abandon, shutdown } from "./lifecycle/shutdown.ts";
import { setTheme } from "./platform/surroundings.ts";
import * as downgrade from "./recovery/downgrade.ts";
import { offerRecoveredWork } from "./recovery/offer.ts";
import { drawSelection } from "./snapshots/selection-picture.ts";
import type { SlidesHost, SlidesHostOptions } from "./state/host.ts";
import { nameOfDocument } from "./state/lookups.ts";
import * as closing from "./surface/closing.ts";
import * as opening from "./surface/opening.ts";
import * as placement from "./surface/placement.ts";
import * as sources from "./surface/request-sources.ts";
import * as use from "./surface/use.ts";
import { openWindow, pickAndOpen } from "./windows/editor-window.ts";

/**
 * The main process's host of the slides editor. There is one for each process. Each method is the function of the same
 * name in the folder of its concern, without that function's first argument.
 */
export class PptxNativeHost implements HostedEditorHost {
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

  readonly getRecentFiles = this.#bind(({ recentFiles }) => recentFiles.list());

  // Editors in a shell window
  readonly registerShellWindow = this.#bind(placement.registerShellWindow);
  readonly pickHostedDeck = this.#bind(opening.pickHostedDeck);
  readonly showIfOpen = this.#bind(use.showIfOpen);
  readonly issueHostedOpenGrant = this.#bind(opening.issueHostedOpenGrant);
  readonly createHostedEditor = this.#bind(opening.createHostedEditor);
  readonly snapshotAndSubscribe = this.#bind(snapshotAndSubscribe);
  readonly setHostedBounds = this.#bind(placement.setHostedBounds);
  readonly setHostedVisible = this.#bind(placement.setHostedVisible);
  readonly focusHostedEditor = this.#bind(placement.focusHostedEditor);
  readonly setHostedReclaiming = this.#bind(placement.setHostedReclaiming);
  readonly pressSave = this.#bind(pressSave);
  readonly flushHostedEditor = this.#bind(closing.flushHostedEditor);
  readonly beginClose = this.#bind(closing.beginClose);
  readonly resolveClose = this.#bind(closing.resolveClose);
  readonly continueClose = this.#bind(closing.continueClose);
  readonly cancelClose = this.#bind(closing.cancelClose);
  readonly destroyHostedEditor = this.#bind(closing.destroyHostedEditor);
  readonly recover = this.#bind(closing.recover);
  readonly getHostedActivity = this.#bind(use.getHostedActivity);
  readonly getHostedPage = this.#bind(use.getHostedPage);
  readonly getHostedDocumentId = this.#bind(use.getHostedDocumentId);

  // Requests of editors to the conversation beside them
  readonly resolveFactCheckSource = this.#bind(sources.resolveFactCheckSource);
  readonly resolveSelectionEditSource = this.#bind(sources.resolveSelectionEditSource);
  readonly resolveAssistantSource = this.#bind(sources.resolveAssistantSource);
  readonly resolveAiPresetSource = this.#bind(sources.resolveAiPresetSource);
  readonly getTranslationSelection = this.#bind(sources.getTranslationSelection);
  readonly describeView = this.#bind(sources.describeView);
  readonly drawSelection = this.#bind(drawSelection);

  // The appearance of all editors
  readonly setTheme = this.#bind(setTheme);

  // Unsaved work of earlier runs
  readonly offerRecoveredWork = this.#bind(offerRecoveredWork);
  readonly prepareRecoveryDowngrade = this.#bind(downgrade.prepareRecoveryDowngrade);
  readonly verifyRecoveryDowngradePreparation = this.#bind(downgrade.verifyRecoveryDowngradePreparation);

  // Agents
  readonly startLiveMcp = this.#bind(startLiveMcp);
  readonly resolveHostedAccessToken = this.#bind(use.resolveHostedAccessToken);
  readonly getHostedPptxAccessForMcp = this.#bind(use.getHostedPptxAccessForMcp);
  readonly switchHostedPptxForMcp = this.#bind(use.switchHostedPptxForMcp);

  // The steps of a quit, for a caller that asks the questions itself
  readonly beginLifecycle = this.#bind(gate.beginLifecycle);
  readonly nameOfDocument = this.#bind(nameOfDocument);
  readonly continueLifecycle = this.#bind(gate.continueLifecycle);
  readonly resolveLifecycle = this.#bind(gate.resolveLifecycle);
  readonly cancelLifecycle = this.#bind(gate.cancelLifecycle);
  readonly commitLifecycle = this.#bind(shutdown);

  // A quit with the host's own questions
  readonly dispose = this.#bind(quit.dispose);

  // After the browser has crashed
  readonly abandon = this.#bind(abandon);

  #bind<Args extends unknown[], Result>(operation: (host: SlidesHost, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#host, ...args);
  }
}
