/** The state that the AI service's functions share. */
import type { Endpoint, HttpClient, ProviderId, Thought } from "../../../../ai-core/index.ts";
import type { AiStreamChunk } from "../../../../pptx-runtime/contract/index.ts";
import type { AsyncMutex, LruCache } from "../../../../shared/index.ts";
import type { PinnedAiNetworkEgress } from "../network/egress.ts";
import type { EncryptionSource, PptxCredentialBroker } from "../settings/credential-broker.ts";
import type { RestrictedBrwRunner } from "../tools/brw-runner.ts";

type LocalPageBuild =
  | {
      readonly ok: true;
      readonly bytes: Uint8Array;
      readonly imageFailures: readonly string[];
      /** The parts of the description that were left out. */
      readonly warnings: readonly string[];
    }
  | { readonly ok: false; readonly error: string };

export interface LentModel extends Pick<Endpoint, "protocol" | "baseUrl"> {
  readonly id: string;
  readonly name: string;
}

/**
 * Lends the conversations' model to the panel while it has none of its own. The model's key stays outside this service.
 */
export interface ModelLender {
  model(): Promise<LentModel | undefined>;
  ask(model: LentModel, ...request: Parameters<HttpClient>): Promise<Response>;
}

export interface AiHostOptions {
  readonly userDataPath: string;
  readonly encryption: EncryptionSource;
  readonly networkEgress: PinnedAiNetworkEgress;
  readonly brw: RestrictedBrwRunner;
  /** The origin of Brellow's service. Without it, neither its models nor its page generation can be reached. */
  readonly serviceOrigin?: string | undefined;
  readonly modelLender?: ModelLender | undefined;
  /**
   * Sends an event to a view. The service doesn't check access tokens; this function and the next do, and have no
   * effect if the token is outdated.
   */
  emit(viewId: number, accessToken: string, name: "onAiStream", chunk: AiStreamChunk): void;
  issueGeneratedPage(bytes: Uint8Array, viewId: number, accessToken: string): Promise<string>;
  buildLocalPage(specJson: string): Promise<LocalPageBuild>;
  onSettingsRevisionChanged?(revision: number): void;
}

export interface RunningStream {
  readonly requestId: string;
  readonly provider: ProviderId;
  readonly stop: AbortController;
}

export interface CallMemory {
  /** The id of the connection that made the call. Only that connection gets the rest of the result. */
  readonly connection: string;
  readonly signature: string | undefined;
  readonly thoughts: Thought[];
}

export interface AiService {
  readonly options: AiHostOptions;
  readonly credentials: PptxCredentialBroker;
  /** The lock for reading or writing settings and keys, which must belong to the same revision. */
  readonly settingsLock: AsyncMutex;
  readonly failureLogLock: AsyncMutex;
  /** The running streams by view. */
  readonly streams: Map<number, RunningStream>;
  /** Data that providers expect back with each tool call. Pages don't get it. */
  readonly calls: LruCache<string, CallMemory>;
  login?: Promise<void> | undefined;
}

export interface AiCall {
  readonly service: AiService;
  readonly viewId: number;
  readonly accessToken: string;
  /** The revision of the settings that the page has read last. */
  readonly expectedRevision: number | undefined;
  /** Signals that a cancellable call is cancelled: by a quit, or because the view or its document has closed. */
  readonly cancelled: AbortSignal;
}
