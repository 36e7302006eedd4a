/** Passes messages between the presenter and the audience. */
import type { SlidesApiCallContext } from "../../../../pptx-runtime/page-service/index.ts";
import { randomToken } from "../../ipc/index.ts";
import type { Caller, InternalHandlers } from "../messages/internal-handlers.ts";
import { sendInternalEvent, sendPublicApiEvent } from "../messages/outgoing.ts";
import type { PlatformMethods } from "../platform/methods.ts";
import type { SlidesHost } from "../state/host.ts";
import type { PresenterShow } from "../state/show.ts";

const INK_RETRY_MS = 250;
const NO_SHOW = "The audience presentation snapshot is unavailable";

export function showPresentedBy({ host: { show }, editor }: Pick<Caller, "host" | "editor">) {
  return show?.presenter === editor ? show : undefined;
}

function showWatchedBy({ host: { show }, editor }: Caller) {
  return show?.audience === editor ? show : undefined;
}

export const mirrorMethods = {
  presenterSync(call, position) {
    const show = showPresentedBy(call);
    if (!show) return;
    show.lastSync = position;
    if (show.audience) sendPublicApiEvent(call.host, show.audience, "onShowSync", position);
  },

  presenterInk(call, event) {
    const show = showPresentedBy(call);
    const due = show?.ink.take(event);
    if (!show?.audience) return;
    if (due === "snapshot") sendInkSnapshot(call.host, show);
    if (due !== "event") return;
    sendPublicApiEvent(call.host, show.audience, "onShowInk", event);
  },

  audienceReady(call) {
    const show = showWatchedBy(call);
    if (show) sendInkSnapshot(call.host, show);
    return show?.lastSync ?? null;
  },

  audienceNav(call, wish) {
    const show = showWatchedBy(call);
    if (show) sendPublicApiEvent(call.host, show.presenter, "onAudienceNav", wish);
  },
} satisfies PlatformMethods;

export const mirrorHandlers = {
  ackPresenterInk(caller, { eventId, sequence }) {
    const show = showWatchedBy(caller);
    if (show?.pendingInk?.eventId === eventId && show.pendingInk.sequence === sequence) dropPendingInk(show);
  },

  requestInkResync(caller) {
    const show = showWatchedBy(caller);
    if (!show) throw new Error(NO_SHOW);
    sendInkSnapshot(caller.host, show);
  },
} satisfies InternalHandlers;

/** Returns the presenter's version of the deck to an audience, while the show is running. */
export function readForAudience(
  { show, workspace }: SlidesHost,
  method: string,
  [index]: readonly unknown[],
  context?: SlidesApiCallContext,
): unknown {
  if (!show?.audience || show.audience.id !== context?.viewPageId) throw new Error(NO_SHOW);
  const token = show.ownerAccessToken;
  if (method === "getRenderSlides") return workspace.querySnapshot(token).slides;
  const { shown = workspace.presentDeck(token) } = context;
  const place = typeof index === "number" ? workspace.presentIndex(token, shown, index) : -1;
  const answer = place < 0 ? undefined : workspace.querySlidesApi(token, method, [place]);
  if (answer?.handled) return answer.value;
  return method === "getTransition" ? "none" : [];
}

export function dropPendingInk(show: PresenterShow): void {
  clearTimeout(show.pendingInk?.timer);
  show.pendingInk = undefined;
}

function sendInkSnapshot(host: SlidesHost, show: PresenterShow): void {
  const name = { eventId: randomToken("ink-snapshot", 16), sequence: ++show.inkSnapshotSequence };
  const attempt = () => {
    dropPendingInk(show);
    // The present ink is sent. Repeating an older snapshot would delete the strokes that were sent since then.
    const { strokes, laser } = show.ink;
    const snapshot = { ...name, strokes, ...(laser && { laser }) };
    if (!show.audience || !sendInternalEvent(host, show.audience, "replaceInkSnapshot", snapshot)) return;
    show.pendingInk = { ...name, timer: setTimeout(attempt, INK_RETRY_MS).unref() };
  };
  attempt();
}
