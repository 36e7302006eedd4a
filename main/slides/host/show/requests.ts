/** Checks who may start, control and end a show. */
import { ended } from "../../../../shared/index.ts";
import { flushEditor } from "../flush/flush.ts";
import { spendTrustedInput } from "../input/trusted-input.ts";
import type { Caller, InternalHandlers } from "../messages/internal-handlers.ts";
import { sendInternalEvent } from "../messages/outgoing.ts";
import type { PlatformMethods } from "../platform/methods.ts";
import { setPresenting } from "../surface/placement.ts";
import { mirrorHandlers, mirrorMethods, showPresentedBy } from "./mirror.ts";
import { type Placement, place, placementOf } from "./placement.ts";
import { endPresenter, startPresenter, swapPresenter } from "./presenter.ts";

const LINK_SCHEMES = ["http:", "https:", "mailto:"];

export const showHandlers = {
  ...mirrorHandlers,

  startPresentation(caller, { id, mode }) {
    const { host, editor, entry } = caller;
    requireStartInput(caller);
    const access = host.registry.requireAccess(entry);
    let before: Placement | undefined;
    const stop = () => void sendInternalEvent(host, editor, "stopPresentation", { id });
    const cleanup = async () => {
      // If the host ends the show, as for a close or a quit, the page has to be told.
      stop();
      setPresenting(editor, false);
      await endPresenter(host, showPresentedBy(caller), true);
      if (mode === "show" && before && before.state !== editor.window.state) await ended(place(editor.window, before));
    };
    return host.presentations.start({ owner: editor.id, id, stop, cleanup }, async () => {
      // If the page crashed while the previous show ended, it has no access any more.
      if (host.registry.getForHost(editor.id)?.accessToken !== access)
        throw new Error("The presenter owner View is unavailable");
      before = placementOf(editor.window);
      await flushEditor(host, editor, "presenter");
      const answer = mode === "presenter" ? await startPresenter(caller) : { audience: false };
      setPresenting(editor, true);
      await editor.window.setState("fullscreen");
      return answer;
    });
  },

  endPresentation: ({ host, editor }, { id }) => host.presentations.end(editor.id, id),

  async openShowLink(caller, { url }) {
    if (!canControlPresentation(caller) || !spendTrustedInput(caller)) return false;
    if (!URL.canParse(url) || !LINK_SCHEMES.includes(new URL(url).protocol)) return false;
    return (await caller.host.options.app.system.openExternal(url)).ok;
  },
} satisfies InternalHandlers;

export const showMethods = {
  ...mirrorMethods,

  async presenterStart(call) {
    if (!canControlPresentation(call)) throw new Error("Start presentation through the presentation coordinator");
    requireStartInput(call);
    await flushEditor(call.host, call.editor, "presenter");
    return startPresenter(call);
  },
  presenterSwap: swapPresenter,
  presenterEnd: (call) => endPresenter(call.host, showPresentedBy(call)),

  async setShowFullScreen(call, isOn) {
    const { window } = call.editor;
    if (!canControlPresentation(call) || window.isDestroyed || isOn === (window.state === "fullscreen")) return;
    await window.setState(isOn ? "fullscreen" : "normal");
  },
} satisfies PlatformMethods;

function canControlPresentation({ host, editor }: Caller): boolean {
  return host.presentations.owns(editor.id);
}

function requireStartInput(caller: Caller): void {
  if (spendTrustedInput(caller)) return;
  throw new Error("Starting a presentation requires a focused editor and recent trusted input");
}
