import { pause } from "../../shared/index.ts";
import type { ModelRequest } from "../messages.ts";
import { ask, type HttpClient } from "./asking.ts";
import { CONNECTION_LOST, ModelError } from "./model-error.ts";
import { isReset, PATIENCE_MS, Patience } from "./patience.ts";
import type { ModelConnection, ModelEvent } from "./protocol.ts";
import { Silence } from "./silence.ts";

export interface StreamOptions {
  /** The time for repeating requests to a busy provider. 75 seconds by default. */
  readonly patienceMs?: number | undefined;
}

/** Streams the answer of a model. All errors are thrown, also when the signal is aborted. */
export async function* streamModel(
  http: HttpClient,
  connection: ModelConnection,
  request: ModelRequest,
  signal: AbortSignal,
  { patienceMs = PATIENCE_MS }: StreamOptions = {},
): AsyncGenerator<ModelEvent> {
  const patience = new Patience(patienceMs);
  for (let hasBegun = false; ; ) {
    const silence = new Silence(signal);
    try {
      for await (const event of ask(http, connection, request, silence)) {
        signal.throwIfAborted();
        hasBegun = true;
        yield event;
      }
      signal.throwIfAborted();
      return;
    } catch (error) {
      signal.throwIfAborted();
      const failure = silence.failure ?? error;
      if (hasBegun) throw isReset(failure) ? new ModelError(CONNECTION_LOST) : failure;
      const wait = patience.pauseAfter(failure);
      if (wait === undefined) throw failure;
      yield { type: "waiting" };
      await pause(wait, signal);
      signal.throwIfAborted();
    } finally {
      silence.end();
    }
  }
}
