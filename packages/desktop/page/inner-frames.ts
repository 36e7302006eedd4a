/** Assigns the frames and workers within a page to the page, so that its rules apply to their requests and windows. */
import type { Unsubscribe } from "../base/events.ts";
import { callText } from "../base/script-text.ts";
import { ATTACH_PAUSED, type Browser, type FrameOwner } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { suppressBrowserHabits } from "./browser-habits.page.ts";
import { withholdPeerConnections } from "./peer-connections.page.ts";

interface InnerOwners {
  readonly ownSite: FrameOwner;
  /**
   * The owner of a frame that belongs to another site and therefore has its own target. It also owns all frames within
   * that.
   */
  readonly otherSite: FrameOwner;
  otherSiteAttached(channel: Channel): void;
}

const HABITS_SCRIPT = { source: callText(suppressBrowserHabits), worldName: "desktop-frame" };

const PEERS_SCRIPT = { source: callText(withholdPeerConnections) };

/** Returns a function that ends the assignment. */
export function claimInnerFrames(browser: Browser, main: Channel, owners: InnerOwners): Unsubscribe {
  const claims = new Map<string, Unsubscribe>();
  const claim = (id: string, owner: FrameOwner) => claims.set(id, browser.claimFrame(id, owner));
  const release = (id: string) => {
    claims.get(id)?.();
    claims.delete(id);
  };

  function follow(channel: Channel, owner: FrameOwner): void {
    channel.on("Page.frameAttached", ({ frameId }) => claim(frameId, owner));
    channel.on("Page.frameDetached", ({ frameId, reason }) => reason === "remove" && release(frameId));
    channel.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, type } }) => {
      const inner = channel.child(sessionId);
      // Service workers aren't included, so they can't load anything. Otherwise, they could answer the page's requests
      // without the session's rules.
      if (type === "worker") {
        claim(targetId, owner);
        inner.on("closed", () => release(targetId));
      } else if (type === "iframe") {
        claim(targetId, owners.otherSite);
        inner.post("Page.enable", {});
        inner.post("Page.addScriptToEvaluateOnNewDocument", HABITS_SCRIPT);
        inner.post("Page.addScriptToEvaluateOnNewDocument", PEERS_SCRIPT);
        owners.otherSiteAttached(inner);
      }
      follow(inner, type === "iframe" ? owners.otherSite : owner);
      inner.post("Runtime.runIfWaitingForDebugger");
    });
    channel.post("Target.setAutoAttach", ATTACH_PAUSED);
  }

  main.post("Page.addScriptToEvaluateOnNewDocument", PEERS_SCRIPT);
  follow(main, owners.ownSite);
  return () => [...claims.keys()].forEach(release);
}
