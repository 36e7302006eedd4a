/**
 * Receives every request of a slides view in the main process, checks its size and its sender, and passes it on to its
 * handler.
 */
import {
  DIRECT_MUTATION_METHODS,
  failure,
  PUBLIC_SLIDES_API_METHOD_BY_CHANNEL,
  SLIDES_CONTROL_CHANNELS,
  type SlidesIpcResult,
  type SlidesMethod,
} from "../../../../pptx-runtime/contract/index.ts";
import { isOneOf } from "../../../../shared/index.ts";
import type { WebContentsEntry } from "../registry.ts";
import type { RouterEvent } from "../router-event.ts";
import { CONTROLS } from "./controls.ts";
import { beginHistoryBatch, serveDirectMutation } from "./direct-edits.ts";
import { classify } from "./errors.ts";
import { AUDIENCE_PUBLIC_API_METHODS } from "./method-sets.ts";
import { payloadRefusal } from "./payloads.ts";
import { servePublicRequest } from "./public-requests.ts";
import { type Router, type RouterOptions, releaseBinding } from "./state.ts";

export class NativeSlidesIpcRouter {
  readonly #router: Router;

  constructor(options: RouterOptions) {
    this.#router = { ...options, ledgers: new Map() };
  }

  /** Handles a page's request. Never rejects. */
  async invoke(channel: string, event: RouterEvent, payload: unknown): Promise<SlidesIpcResult> {
    const router = this.#router;
    const method = PUBLIC_SLIDES_API_METHOD_BY_CHANNEL.get(channel)?.method;
    const serve = method ? handlerOf(method) : CONTROLS.get(channel);
    if (!serve) return failure("IPC_CHANNEL_REJECTED", "The IPC channel is not in the native Slides manifest");
    const refusal = payloadRefusal(method, payload);
    if (refusal) return refusal;

    const { webContentsId } = event;
    try {
      const entry = router.registry.validateSender(event);
      const isForAudience = method
        ? AUDIENCE_PUBLIC_API_METHODS.has(method)
        : channel === SLIDES_CONTROL_CHANNELS.resume;
      if (entry.role === "audience" && !isForAudience) {
        return failure("IPC_PERMISSION_DENIED", "The audience renderer cannot invoke editor control channels");
      }
      if (channel !== SLIDES_CONTROL_CHANNELS.open) router.registry.requireAccess(entry);
      return await serve(router, entry, router.pictures.restore(webContentsId, payload));
    } catch (error) {
      return classify(router, error, { channel, webContentsId });
    }
  }

  /**
   * Deletes the view's responses, sequences, pictures and batch. Called when the view closes its document or is
   * destroyed.
   */
  releaseBinding(webContentsId: number, accessToken?: string): void {
    releaseBinding(this.#router, webContentsId, accessToken);
  }
}

function handlerOf(method: SlidesMethod) {
  return (router: Router, entry: WebContentsEntry, payload: unknown): Promise<SlidesIpcResult> => {
    if (method === "beginHistoryBatch") return beginHistoryBatch(router, entry, payload);
    if (isOneOf(method, DIRECT_MUTATION_METHODS)) return serveDirectMutation(router, entry, method, payload);
    return servePublicRequest(router, entry, method, payload);
  };
}
