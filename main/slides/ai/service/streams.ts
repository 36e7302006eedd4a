/** Runs a view's request to a model. Once accepted, it ends with exactly one "done" or "error" event. */
import {
  type AgentMessage,
  BUSY_PING,
  endpointFor,
  type HttpClient,
  type ModelConnection,
  ModelError,
  publicAiError,
  streamModel,
  type Thought,
} from "../../../../ai-core/index.ts";
import type { AiSettings, AiStreamChunk, SlidesArgs } from "../../../../pptx-runtime/contract/index.ts";
import { compact, errorCode, MIB } from "../../../../shared/index.ts";
import { boundedText } from "../bounded-text.ts";
import { AI_SETTINGS_CHANGED, PptxAiSettingsConflictError, readSnapshot } from "../settings/settings.ts";
import type { AiCall, AiService, CallMemory, RunningStream } from "./state.ts";

const MAX_STREAM_REQUEST_BYTES = 8 * MIB;
const MAX_STREAMS = 4;
const HEARTBEAT_MS = 5000;

type StreamRequest = SlidesArgs<"aiStream">[0];
type Chunk = Omit<AiStreamChunk, "requestId">;

interface Admission extends RunningStream {
  readonly settings: AiSettings;
  readonly apiKey: string;
}

export async function aiStream(call: AiCall, request: StreamRequest): Promise<void> {
  const { service, viewId, accessToken } = call;
  if (Buffer.byteLength(JSON.stringify(request)) > MAX_STREAM_REQUEST_BYTES) {
    throw new TypeError("aiStream request exceeds 8 MiB");
  }
  const requestId = boundedText(request.requestId, "AI request id", 256);
  boundedText(request.system, "AI system prompt", 1_000_000, { allowEmpty: true });
  const admission = await service.settingsLock.run(() => admit(call, requestId));

  const send = (chunk: Chunk) => service.options.emit(viewId, accessToken, "onAiStream", { requestId, ...chunk });
  const heartbeat = setInterval(() => send({ type: "ping" }), HEARTBEAT_MS).unref();
  try {
    send(await relay(service, admission, request, send).catch((error) => endingAfter(error, admission)));
  } finally {
    clearInterval(heartbeat);
    if (service.streams.get(viewId)?.stop === admission.stop) service.streams.delete(viewId);
  }
}

/** Cancels a stream. This waits for the lock, so that it also finds a stream that is still waiting to be admitted. */
export function aiStreamCancel({ service, viewId }: AiCall, requestId: string): Promise<void> {
  boundedText(requestId, "AI request id", 256);
  return service.settingsLock.run(() => {
    const stream = service.streams.get(viewId);
    if (stream?.requestId === requestId) stream.stop.abort();
  });
}

async function admit({ service, viewId, expectedRevision, cancelled }: AiCall, requestId: string): Promise<Admission> {
  const { streams, credentials, options } = service;
  const { settings, revision } = await readSnapshot(service);
  if (expectedRevision !== revision) throw new PptxAiSettingsConflictError(expectedRevision ?? -1, revision);
  const { provider } = settings;
  const storedKey = await credentials.get(provider, revision);
  streams.get(viewId)?.stop.abort();
  if (!streams.has(viewId) && streams.size >= MAX_STREAMS) {
    throw new Error("The workspace already has four active AI streams");
  }
  const stream = { requestId, provider, stop: new AbortController() };
  streams.set(viewId, stream);
  if (cancelled.aborted) stream.stop.abort();
  cancelled.addEventListener("abort", () => stream.stop.abort());
  return { ...stream, settings, apiKey: provider === "brellow" ? options.brw.apiKey() : storedKey };
}

/** Passes the provider's events on to the page. Returns the final event. */
async function relay(
  service: AiService,
  admission: Admission,
  { system, messages, tools = [], maxTokens }: StreamRequest,
  send: (chunk: Chunk) => void,
): Promise<Chunk> {
  const { http, connection } = await connectToModel(service, admission);
  const memory = new RequestMemory(service, connection);
  const request = { system, tools, messages: messages.map((message) => memory.complete(message)) };
  let stopReason: string | undefined;
  for await (const event of streamModel(http, { ...connection, maxTokens }, request, admission.stop.signal)) {
    if (event.type === "waiting") send({ type: "ping", text: BUSY_PING });
    if (event.type === "delta") send(event);
    if (event.type === "stop") stopReason = event.reason;
    if (event.type === "thought") memory.thoughts.push(event.thought);
    if (event.type === "tool-call") {
      const { signature, ...toolCall } = event.toolCall;
      memory.keep(toolCall.id, signature);
      send({ type: "tool-call", toolCall });
    }
  }
  return compact({ type: "done", stopReason });
}

/** Adds data to a page's messages that only their provider understands, and that the page doesn't have. */
class RequestMemory {
  readonly #calls: AiService["calls"];
  readonly #connection: string;
  /** The thoughts of the current answer, with all of its calls. */
  readonly thoughts: Thought[] = [];

  constructor({ calls }: AiService, { baseUrl, model, apiKey }: ModelConnection) {
    this.#calls = calls;
    this.#connection = JSON.stringify([baseUrl, model, apiKey]);
  }

  keep(callId: string, signature: string | undefined): void {
    this.#calls.set(callId, { connection: this.#connection, signature, thoughts: this.thoughts });
  }

  complete(message: AgentMessage): AgentMessage {
    if (message.role !== "assistant" || !message.toolCalls) return message;
    const known = message.toolCalls.map(({ id }) => this.#find(id));
    const toolCalls = message.toolCalls.map((call, index) => compact({ ...call, signature: known[index]?.signature }));
    return compact({ ...message, toolCalls, thoughts: known[0]?.thoughts });
  }

  #find(callId: string): CallMemory | undefined {
    const call = this.#calls.get(callId);
    return call?.connection === this.#connection ? call : undefined;
  }
}

async function connectToModel(
  service: AiService,
  admission: Admission,
): Promise<{ http: HttpClient; connection: ModelConnection }> {
  const { modelLender, networkEgress } = service.options;
  const lent = admission.apiKey ? undefined : await modelLender?.model().catch(() => undefined);
  if (!modelLender || !lent) {
    const connection = await connectionOf(service, admission);
    return { connection, http: (url, init) => networkEgress.request({ url, init }) };
  }
  const { protocol, baseUrl, name: model } = lent;
  return {
    connection: { protocol, baseUrl, model, apiKey: "" },
    http: (...request) => modelLender.ask(lent, ...request),
  };
}

async function connectionOf(
  { options }: AiService,
  { provider, settings, apiKey }: Admission,
): Promise<ModelConnection> {
  if (!apiKey) {
    throw new Error(
      provider === "brellow" ? "Sign in to Brellow before using AI" : `No API key configured for ${provider}`,
    );
  }
  const chosen = settings.providers[provider];
  if (!chosen.model) throw new Error("No AI model is configured");
  const endpoint = endpointFor(provider, chosen, options.serviceOrigin);
  if (!endpoint.baseUrl) throw new Error("The selected AI provider has no endpoint configured");
  if (provider === "custom" && !(await options.networkEgress.isPublicHttps(endpoint.baseUrl))) {
    throw new Error("The selected AI provider endpoint is not public HTTPS");
  }
  return { ...endpoint, model: chosen.model, apiKey };
}

function endingAfter(error: unknown, { stop: { signal }, apiKey }: Admission): Chunk {
  if (signal.reason === AI_SETTINGS_CHANGED) {
    return { type: "error", error: AI_SETTINGS_CHANGED, errorCode: "settings-changed" };
  }
  if (signal.aborted) return { type: "done" };
  return compact({ type: "error", error: publicAiError(error, [apiKey]), errorCode: classOf(error) });
}

/**
 * The class of an error. The code is checked first: a connection that breaks during an answer only has the message
 * "aborted", and isn't a time-out.
 */
function classOf(error: unknown): Chunk["errorCode"] {
  // The provider's own message is reported in another field.
  if (error instanceof ModelError) return undefined;
  if (/^(ECONN|ENOTFOUND|EAI_AGAIN)/.test(errorCode(error) ?? "")) return "network";
  if (/abort|timeout/i.test(String(error))) return "timeout";
  return /fetch|network|ECONN|ENOTFOUND/i.test(String(error)) ? "network" : undefined;
}
