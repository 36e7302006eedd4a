import { join } from "node:path";
import type { SlidesArgs, SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import type { BlockingOperation, ContinueAction } from "../../../../pptx-runtime/workspace/index.ts";
import { AsyncMutex, LruCache } from "../../../../shared/index.ts";
import { PptxCredentialBroker } from "../settings/credential-broker.ts";
import { readSnapshot } from "../settings/settings.ts";
import { AI_METHODS, type AiMethod } from "./methods.ts";
import { AiOperations } from "./operations.ts";
import type { AiHostOptions, AiService } from "./state.ts";

const CALLS_KEPT = 512;

/** The service for the slides editor's AI panel. There is one for each process. It never sends a key to a page. */
export class PptxAiHost {
  readonly #service: AiService;
  readonly #operations = new AiOperations();
  #admission: "accepting" | "quiescing" | "closed" = "accepting";

  /** The constructor doesn't read or write any file. */
  constructor(options: AiHostOptions) {
    this.#service = {
      options,
      credentials: new PptxCredentialBroker(join(options.userDataPath, "pptx-ai-secrets.json"), options.encryption),
      settingsLock: new AsyncMutex(),
      failureLogLock: new AsyncMutex(),
      streams: new Map(),
      calls: new LruCache(CALLS_KEPT),
    };
  }

  async invoke<Method extends AiMethod>(
    viewId: number,
    accessToken: string,
    method: Method,
    args: SlidesArgs<Method>,
    resourceRevisions?: { readonly aiSettings?: number },
  ): Promise<SlidesResult<Method>> {
    const { run, atQuit } = AI_METHODS[method];
    if (this.#admission !== "accepting" && atQuit !== "served") throw new Error("PPT AI admission is quiescing");
    const stop = new AbortController();
    const expectedRevision = resourceRevisions?.aiSettings;
    const call = { service: this.#service, viewId, accessToken, expectedRevision, cancelled: stop.signal };
    if (atQuit === "served" || atQuit === "refused") return run(call, ...args);
    const cancel = atQuit === "cancellable" ? () => stop.abort() : undefined;
    return this.#operations.track({ viewId, cancel }, () => run(call, ...args));
  }

  /** Returns the settings' revision, after a running save has finished. */
  async settingsRevision(): Promise<number> {
    return (await this.#service.settingsLock.run(() => readSnapshot(this.#service))).revision;
  }

  disposeView(viewId: number): void {
    this.#operations.cancelAll(viewId);
  }

  dispose(): void {
    this.#admission = "closed";
    this.#operations.cancelAll();
  }

  get isQuiescing(): boolean {
    return this.#admission === "quiescing";
  }

  activeQuiesceOperations(): BlockingOperation[] {
    return this.#operations.list();
  }

  /** Refuses new calls, while running ones continue. Returns the latter. */
  beginQuiesce(): BlockingOperation[] {
    if (this.#admission === "closed") throw new Error("PPT AI host is closed");
    this.#admission = "quiescing";
    return this.#operations.list();
  }

  async continueQuiesce(action: ContinueAction): Promise<BlockingOperation[]> {
    this.#requireQuiescing();
    await this.#operations.perform(action);
    return this.#operations.list();
  }

  cancelQuiesce(): void {
    this.#requireQuiescing();
    this.#admission = "accepting";
  }

  #requireQuiescing(): void {
    if (!this.isQuiescing) throw new Error("PPT AI host is not quiescing");
  }
}
