import { ended, errorMessage } from "../../../shared/index.ts";
import { type HostedEditorHost, recentFilesOf } from "../../editor-surface/index.ts";
import { openAgentsDoor } from "./agents/door.ts";
import type { LiveMcpOptions } from "./agents/live-mcp.ts";
import { NOTHING_TO_CLOSE } from "./lifecycle/records.ts";
import type { PptxNativeHost } from "./native-host.ts";
import type { SlidesHostOptions } from "./state/host.ts";

/** Loads the slides host with its whole engine, which is why it isn't imported at the start. */
export const loadNativeHost = () => import("./native-host.ts");

/** The part of the host that a window with a conversation needs. */
export type SlidesBesideConversation = {
  readonly [Name in Exclude<keyof PptxNativeHost, "editorCount" | "dispose">]: PptxNativeHost[Name];
};

/**
 * The slides host for a program that shows other things first. The engine takes longer to load than the rest of the
 * launcher, so it is only loaded at the first call that needs it. Until then there are no editors.
 */
export class LateSlidesHost implements SlidesBesideConversation, HostedEditorHost {
  readonly #options: SlidesHostOptions;
  /** The calls that were made before the engine was loaded. They are passed on to it first. */
  readonly #early: ((host: PptxNativeHost) => unknown)[] = [];
  #agents: Promise<{ port: number; url: string }> | undefined;
  #starting: Promise<PptxNativeHost> | undefined;
  #host: PptxNativeHost | undefined;

  constructor(options: SlidesHostOptions) {
    this.#options = options;
  }

  // Methods that load the engine
  readonly openWindow = this.#first((host) => host.openWindow);
  readonly pickAndOpen = this.#first((host) => host.pickAndOpen);
  readonly pickHostedDeck = this.#first((host) => host.pickHostedDeck);
  readonly showIfOpen = this.#first((host) => host.showIfOpen);
  readonly issueHostedOpenGrant = this.#first((host) => host.issueHostedOpenGrant);
  readonly createHostedEditor = this.#first((host) => host.createHostedEditor);
  readonly offerRecoveredWork = this.#first((host) => host.offerRecoveredWork);
  readonly prepareRecoveryDowngrade = this.#first((host) => host.prepareRecoveryDowngrade);
  readonly verifyRecoveryDowngradePreparation = this.#first((host) => host.verifyRecoveryDowngradePreparation);
  readonly continueLifecycle = this.#first((host) => host.continueLifecycle);
  readonly resolveLifecycle = this.#first((host) => host.resolveLifecycle);

  // Methods that concern an existing editor
  readonly snapshotAndSubscribe = this.#now((host) => host.snapshotAndSubscribe);
  readonly setHostedBounds = this.#now((host) => host.setHostedBounds);
  readonly setHostedVisible = this.#now((host) => host.setHostedVisible);
  readonly focusHostedEditor = this.#now((host) => host.focusHostedEditor);
  readonly setHostedReclaiming = this.#now((host) => host.setHostedReclaiming);
  readonly pressSave = this.#now((host) => host.pressSave);
  readonly flushHostedEditor = this.#now((host) => host.flushHostedEditor);
  readonly beginClose = this.#now((host) => host.beginClose);
  readonly resolveClose = this.#now((host) => host.resolveClose);
  readonly continueClose = this.#now((host) => host.continueClose);
  readonly cancelClose = this.#now((host) => host.cancelClose);
  readonly destroyHostedEditor = this.#now((host) => host.destroyHostedEditor);
  readonly recover = this.#now((host) => host.recover);
  readonly getHostedActivity = this.#now((host) => host.getHostedActivity);
  readonly getHostedPage = this.#now((host) => host.getHostedPage);
  readonly getHostedDocumentId = this.#now((host) => host.getHostedDocumentId);
  readonly resolveFactCheckSource = this.#now((host) => host.resolveFactCheckSource);
  readonly resolveSelectionEditSource = this.#now((host) => host.resolveSelectionEditSource);
  readonly resolveAssistantSource = this.#now((host) => host.resolveAssistantSource);
  readonly resolveAiPresetSource = this.#now((host) => host.resolveAiPresetSource);
  readonly getTranslationSelection = this.#now((host) => host.getTranslationSelection);
  readonly describeView = this.#now((host) => host.describeView);
  readonly drawSelection = this.#now((host) => host.drawSelection);
  readonly nameOfDocument = this.#now((host) => host.nameOfDocument);
  readonly resolveHostedAccessToken = this.#now((host) => host.resolveHostedAccessToken);
  readonly getHostedPptxAccessForMcp = this.#now((host) => host.getHostedPptxAccessForMcp);
  readonly switchHostedPptxForMcp = this.#now((host) => host.switchHostedPptxForMcp);

  readonly registerShellWindow: PptxNativeHost["registerShellWindow"] = (...window) =>
    this.#tell((host) => host.registerShellWindow(...window));

  readonly setTheme: PptxNativeHost["setTheme"] = (theme) => this.#tell((host) => host.setTheme(theme));

  /** The recent files. They don't need the engine, since the conversation page shows them at its start. */
  readonly getRecentFiles = (): Promise<string[]> =>
    this.#host?.getRecentFiles() ?? recentFilesOf(this.#options.app, "pptx").list();

  readonly startLiveMcp = (options: LiveMcpOptions): Promise<{ port: number; url: string }> => {
    this.#agents ??= openAgentsDoor(options).then((door) => {
      this.#tell((host) => host.startLiveMcp({ ...options, door }));
      // The first requests wait until the engine is loaded. A request of an agent loads it. The backend's own reports,
      // which begin when the backend starts, don't.
      door.http.on("request", ({ url }) => {
        if (url !== "/task-usage")
          this.#begin().catch((error) => door.refuse(`The slides engine could not start: ${errorMessage(error)}`));
      });
      return door;
    });
    return this.#agents;
  };

  /** Loads the engine for a presentation that is about to be opened. */
  readonly prepare = (): Promise<void> => ended(this.#begin());

  // Methods for a quit. Without an engine, or with one that couldn't start, there is nothing to close or to save
  readonly beginLifecycle: PptxNativeHost["beginLifecycle"] = async (intent) =>
    (await this.#started())?.beginLifecycle(intent) ?? NOTHING_TO_CLOSE;
  readonly cancelLifecycle: PptxNativeHost["cancelLifecycle"] = async (handle) =>
    (await this.#started())?.cancelLifecycle(handle);
  readonly commitLifecycle: PptxNativeHost["commitLifecycle"] = async (permit) =>
    (await this.#started())?.commitLifecycle(permit);
  readonly abandon = async (): Promise<void> => (await this.#started())?.abandon();

  #first<Args extends unknown[], Result>(
    operation: (host: PptxNativeHost) => (...args: Args) => Promise<Result>,
  ): (...args: Args) => Promise<Result> {
    return async (...args) => operation(await this.#begin())(...args);
  }

  #now<Args extends unknown[], Result>(
    operation: (host: PptxNativeHost) => (...args: Args) => Result,
  ): (...args: Args) => Result {
    return (...args) => {
      if (!this.#host) throw new Error("No presentation has been opened yet");
      return operation(this.#host)(...args);
    };
  }

  #tell(message: (host: PptxNativeHost) => unknown): void {
    if (this.#host) message(this.#host);
    else this.#early.push(message);
  }

  async #started(): Promise<PptxNativeHost | undefined> {
    if (this.#starting) await ended(this.#starting);
    return this.#host;
  }

  #begin(): Promise<PptxNativeHost> {
    this.#starting ??= this.#start().catch((error) => {
      this.#starting = undefined;
      throw error;
    });
    return this.#starting;
  }

  async #start(): Promise<PptxNativeHost> {
    const { PptxNativeHost } = await loadNativeHost();
    const host = new PptxNativeHost(this.#options);
    // This includes the messages that arrive while the earlier ones are being passed on.
    for (const message of this.#early) await message(host);
    this.#host = host;
    return host;
  }
}
