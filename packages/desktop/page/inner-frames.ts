/** Claims the frames and workers within a page, so that their requests come under the page's session. */
import type { Unsubscribe } from "../base/events.ts";
import { ATTACH_PAUSED, type Browser, type FrameOwner } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";

/** Returns what gives all the claims up. */
export function claimInnerFrames(browser: Browser, main: Channel, owner: FrameOwner): Unsubscribe {
  const claims = new Map<string, Unsubscribe>();
  const claim = (id: string) => claims.set(id, browser.claimFrame(id, owner));
  const release = (id: string) => {
    claims.get(id)?.();
    claims.delete(id);
  };

  function follow(channel: Channel): void {
    channel.on("Page.frameAttached", ({ frameId }) => claim(frameId));
    channel.on("Page.frameDetached", ({ frameId, reason }) => reason === "remove" && release(frameId));
    channel.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, type } }) => {
      const inner = channel.child(sessionId);
      // A service worker would answer the page's requests behind the session's back: unclaimed, it loads nothing.
      if (type === "iframe" || type === "worker") claim(targetId);
      if (type === "worker") inner.on("closed", () => release(targetId));
      if (type === "iframe") inner.post("Page.enable", {});
      follow(inner);
      inner.post("Runtime.runIfWaitingForDebugger");
    });
    channel.post("Target.setAutoAttach", ATTACH_PAUSED);
  }

  follow(main);
  return () => [...claims.keys()].forEach(release);
}
