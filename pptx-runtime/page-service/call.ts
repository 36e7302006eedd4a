/**
 * The records of a call, and the data that the service keeps between calls. The document itself belongs to the
 * workspace.
 */

import type { SlidesArgs, SlidesMethod, SlidesResult } from "../contract/index.ts";
import type { CopiedElement, SlideBundle } from "../file/index.ts";
import type { NativeSlidesWorkspace, ShownDeck } from "../workspace/index.ts";
import { invalidArgument, labelOf } from "./errors.ts";
import type { HistoryBatches } from "./history-batches.ts";
import type { SlidesApiCallContext, SlidesApiPlatform } from "./platform.ts";
import type { TypedSteps } from "./typing.ts";

export interface SlidePaste {
  readonly documentId: string;
  readonly afterIndex: number;
  readonly revisionAfter: number;
  /** Whether the call belongs to a batch, and so isn't a separate step of the history. */
  readonly inBatch: boolean;
}

export interface Clipboards {
  /** The copied slides and elements. Like the system's clipboard, this is the same for all windows of the process. */
  slide?: { readonly bundles: readonly SlideBundle[]; readonly png?: string };
  elements?: {
    readonly items: readonly CopiedElement[];
    readonly origin: { readonly slideKey: string; readonly sourceIds: readonly string[] };
    /** How often these elements were pasted to each slide, by document and slide. */
    readonly counts: Map<string, number>;
  };
  /** The last slide paste of each view, by its page. */
  readonly lastSlidePaste: Map<number, SlidePaste>;
}

export interface Service {
  readonly workspace: NativeSlidesWorkspace;
  readonly platform?: SlidesApiPlatform;
  readonly historyBatches: HistoryBatches;
  readonly clipboards: Clipboards;
  /** The steps of typing of each view, by its page. */
  readonly typedSteps: Map<number, TypedSteps>;
}

export interface Call extends Service {
  readonly accessToken: string;
  readonly method: SlidesMethod;
  /** The deck as the caller shows it. The arguments name slides by their places there. */
  readonly shown: ShownDeck;
  readonly context?: SlidesApiCallContext;
}

/** The handlers of methods, whose arguments have been checked. */
export type Routes<Method extends SlidesMethod = SlidesMethod> = {
  [Name in Method]: (call: Call, ...args: SlidesArgs<Name>) => SlidesResult<Name> | Promise<SlidesResult<Name>>;
};

export function boundView({ method, context }: Call): SlidesApiCallContext {
  if (!context) throw invalidArgument(method, `${labelOf(method)} requires a bound editor view`);
  return context;
}
