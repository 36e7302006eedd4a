import type { NativeSlidesWorkspace } from "../workspace/index.ts";
import type { Clipboards } from "./call.ts";
import { dispatch } from "./dispatch.ts";
import { HistoryBatches } from "./history-batches.ts";
import type { SlidesApiPlatform } from "./platform.ts";
import { createSlidesApiHandlerRegistry, type SlidesApiHandlerRegistry } from "./registry.ts";
import type { TypedSteps } from "./typing.ts";

export interface SlidesApiServiceOptions {
  readonly workspace: NativeSlidesWorkspace;
  readonly platform?: SlidesApiPlatform;
}

/** Handles the public slides API for all views of the process. */
export class SlidesApiService {
  readonly handlers: SlidesApiHandlerRegistry;
  /** The open history batches, which the router's direct edits use as well. */
  readonly historyBatches: HistoryBatches;
  readonly #clipboards: Clipboards = { lastSlidePaste: new Map() };
  readonly #typedSteps = new Map<number, TypedSteps>();

  constructor({ workspace, platform }: SlidesApiServiceOptions) {
    this.historyBatches = new HistoryBatches(workspace);
    const kept = { historyBatches: this.historyBatches, clipboards: this.#clipboards, typedSteps: this.#typedSteps };
    const service = { workspace, platform, ...kept };
    this.handlers = createSlidesApiHandlerRegistry((accessToken, method, args, context) => {
      const shown = context?.shown ?? workspace.presentDeck(accessToken);
      return dispatch({ ...service, accessToken, method, shown, context }, args);
    });
  }

  /** Releases the data of a closed view. */
  releaseView(viewPageId: number): void {
    this.#clipboards.lastSlidePaste.delete(viewPageId);
    this.#typedSteps.delete(viewPageId);
  }
}
