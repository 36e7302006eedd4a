/** The state of the bridge for one load of the page. */
import {
  type BindingIdentity,
  type ChangedSlide,
  type ContractStamp,
  type DeckState,
  type NativeOpenResult,
  type PageEvent,
  type PassedEventName,
  PHASE3_INTERNAL_CONTRACT_HASH,
  parseSlidesStartArguments,
  type RendererFlushHandler,
  type SlidesIpcError,
  type SlidesIpcResult,
  type SlidesRuntimeBootstrap,
  type SlidesStartArguments,
} from "../../../pptx-runtime/contract/index.ts";
import type { HistoryAvailability } from "../../../pptx-runtime/workspace/index.ts";
import { type Deferred, deferred, getOrCreate } from "../../../shared/index.ts";
import { type Host, Line } from "./line.ts";
import { HandlerSlot, Listeners } from "./listeners.ts";

/** The parts of the page that don't match the document any more. */
export interface Staleness {
  readonly slideIndices: readonly number[];
  readonly wholeDeck?: boolean;
  /** The reason why the whole deck has to be streamed. This is only done if nothing else works. */
  readonly fullSyncReason?: string;
}

/**
 * A binding of the view to a document. It is replaced when the document is switched. Work that refers to the old record
 * is then outdated.
 */
export interface Binding {
  readonly identity: BindingIdentity;
  /** The latest revision that was received. */
  revision: number;
  stateId: string;

  lastEventSequence: number;
  lastApiEventSequence: number;
  history?: HistoryAvailability;

  readonly sendSequences: Map<string, number>;
  directMutationSequence: number;
  /** Consecutive direct edits, of which some aren't answered yet. */
  directRun?: { latestId: string };
  shapeGesture?: { readonly gestureId: string; readonly slideIndex: number; readonly sourceId: string };

  /** The revision of the latest event. It can be behind `revision`, since the answer to any request may tell of a newer one. */
  heard: number;
  /** The revision up to which the page has got everything that others have changed. */
  drawn: number;
  /** The revision that the page's latest own edit has led to. */
  ownRevision: number;
  stale?: Staleness;
  refreshTimer?: ReturnType<typeof setTimeout>;
  isRefreshing: boolean;
}

export interface Bridge {
  readonly line: Line;
  readonly start: SlidesStartArguments;
  readonly stamp: ContractStamp;

  opening?: Promise<SlidesIpcResult<NativeOpenResult>>;
  binding?: Binding;
  /** The ids of the slides that the page shows. */
  slideIds?: readonly string[];
  bootstrap?: SlidesRuntimeBootstrap;
  readonly firstBootstrap: Deferred<SlidesRuntimeBootstrap>;
  aiSettingsRevision: number;

  lastInternalEventSequence: number;
  readonly internalSendSequences: Map<string, number>;

  /** Resolves when all mutations so far have settled. Never rejects. */
  mutationTail: Promise<unknown>;
  /** The promise that a run of direct edits waits for. Undefined if the last mutation was of another kind. */
  directBarrier?: Promise<unknown>;
  isChangingBinding: boolean;
  /** The flush in progress. While it `takesEdits`, it includes new edits. After that, they wait for its end. */
  flush?: { readonly handle: string; takesEdits: boolean; cancel(): void };
  readonly flushHandler: HandlerSlot<RendererFlushHandler>;
  egressTail: Promise<unknown>;

  readonly listeners: {
    readonly workspace: Listeners<[PageEvent]>;
    readonly deck: Listeners<[DeckState]>;
    readonly slide: Listeners<[ChangedSlide]>;
    readonly history: Listeners<[HistoryAvailability]>;
    readonly refreshFailed: Listeners<[SlidesIpcError]>;
    readonly presentationStop: Listeners<[string]>;
    readonly passed: Map<string, Listeners<readonly unknown[]>>;
  };
}

export function createBridge(host: Host): Bridge {
  const start = parseSlidesStartArguments(host.startArguments);
  const { contractHash, viewEpoch } = start;
  return {
    line: new Line(host),
    start,
    stamp: { contractHash, internalContractHash: PHASE3_INTERNAL_CONTRACT_HASH, viewEpoch },
    firstBootstrap: deferred(),
    aiSettingsRevision: 0,
    lastInternalEventSequence: 0,
    internalSendSequences: new Map(),
    mutationTail: Promise.resolve(),
    isChangingBinding: false,
    flushHandler: new HandlerSlot("Renderer flush"),
    egressTail: Promise.resolve(),
    listeners: {
      workspace: new Listeners("Slides event"),
      deck: new Listeners("Deck event"),
      slide: new Listeners("Slide event"),
      history: new Listeners("History event"),
      refreshFailed: new Listeners("Refresh failure"),
      presentationStop: new Listeners("Presentation stop"),
      passed: new Map(),
    },
  };
}

export function listenersOf({ listeners }: Bridge, name: PassedEventName): Listeners<readonly unknown[]> {
  return getOrCreate(listeners.passed, name, () => new Listeners(name));
}

/** The next number for a key, from 1 on. */
export function nextSequence(sequences: Map<string, number>, key: string): number {
  const next = (sequences.get(key) ?? 0) + 1;
  sequences.set(key, next);
  return next;
}

/** Whether events were lost between two numbers. The first event can have any number. */
export function isGap(last: number, next: number): boolean {
  return last !== 0 && next !== last + 1;
}
