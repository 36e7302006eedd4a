/** Passes fact checks, edits of a selection and translations from an editor to the conversation beside it. */
import type { Unsubscribe } from "@quorvel/desktop";
import { type RelayAnswer, SLIDES_CHANNELS } from "../../../pptx-runtime/contract/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { NO_CONVERSATION, type SurfaceHandle } from "../../../shared/surfaces/index.ts";
import { type EditorRequests, type HostedEditorIdentity, MAIN_HOST } from "../../editor-surface/index.ts";
import { type RouterEvent, toRouterEvent } from "../ipc/index.ts";
import type { Shell } from "./state.ts";

/** There are two relays, since the page answers with two kinds of messages. */
export interface EditorRelays {
  /** For all requests except translations. The page answers them with "complete-factcheck". */
  readonly factChecks: EditorRequests;
  /** For translations. The page answers them with "complete-translation". */
  readonly translations: EditorRequests;
}

export function serveEditorRequests(shell: Shell, { factChecks, translations }: EditorRelays): Unsubscribe[] {
  const { app, slides, window } = shell;

  function serve<Source extends { identity: HostedEditorIdentity }>(
    channel: string,
    resolve: (sender: RouterEvent, payload: unknown) => Source,
    relay: (request: Omit<Source, "identity"> & { surface: SurfaceHandle }) => Promise<RelayAnswer>,
  ) {
    return app.messages.handle(channel, async (sender, payload): Promise<RelayAnswer> => {
      try {
        const { identity, ...request } = resolve(toRouterEvent(sender), payload);
        return await relay({ ...request, surface: surfaceOf(shell, identity) });
      } catch (error) {
        return { ok: false, error: errorMessage(error) };
      }
    });
  }

  return [
    serve(SLIDES_CHANNELS.factCheck, slides.resolveFactCheckSource, (request) =>
      factChecks.request({ type: "pptx-factcheck", ...request }),
    ),
    serve(SLIDES_CHANNELS.selectionEdit, slides.resolveSelectionEditSource, (request) =>
      factChecks.request({ type: "pptx-ai-edit", ...request }),
    ),
    serve(SLIDES_CHANNELS.assistant, slides.resolveAssistantSource, async (request) => {
      const answer = await factChecks.request({ type: "pptx-assistant", ...request });
      // The cursor is in the conversation's input box now, so the page gets the focus.
      if (answer.ok) window.page.focus();
      return answer;
    }),
    // This request needs the same permission as a fact check, since it doesn't reveal more of the deck.
    serve(SLIDES_CHANNELS.model, slides.resolveFactCheckSource, (request) =>
      factChecks.request({ type: "pptx-model", ...request }),
    ),
    serve(SLIDES_CHANNELS.aiPreset, slides.resolveAiPresetSource, (request) =>
      translations.request({ type: "pptx-ai-preset", ...request }),
    ),
  ];
}

function surfaceOf({ manager }: Shell, identity: HostedEditorIdentity): SurfaceHandle {
  const surface = manager.findSurfaceOf(MAIN_HOST, identity);
  if (!surface) throw new Error(NO_CONVERSATION);
  return surface;
}
