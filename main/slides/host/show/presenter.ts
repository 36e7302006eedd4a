/** Runs a show with the presenter's view: starts it, chooses its displays and ends it. */
import type { Display } from "@quorvel/desktop";
import { CodedError, ended } from "../../../../shared/index.ts";
import type { Caller } from "../messages/internal-handlers.ts";
import type { SlidesHost } from "../state/host.ts";
import type { PresenterShow } from "../state/show.ts";
import { closeAudienceAccess, dismissAudience, openAudience } from "./audience.ts";
import { ShowInk } from "./ink.ts";
import { showPresentedBy } from "./mirror.ts";
import { place, placementOf } from "./placement.ts";

export async function startPresenter(caller: Caller): Promise<{ audience: boolean }> {
  const { host, editor, entry } = caller;
  if (showPresentedBy(caller)) return { audience: host.show?.audience !== undefined };
  if (host.show) throw new CodedError("DOCUMENT_BUSY", "Another View is already presenting this document");
  const show: PresenterShow = {
    presenter: editor,
    ownerAccessToken: host.registry.requireAccess(entry),
    ownerWindowState: placementOf(editor.window),
    ink: new ShowInk(),
    inkSnapshotSequence: 0,
  };
  host.show = show;
  try {
    const screen = await host.options.app.system.screen();
    const own = screen.displayMatching(editor.window.bounds);
    const other = screen.displays.find(({ id }) => id !== own?.id);
    if (!other) {
      editor.page.focus();
      return { audience: false };
    }
    show.audienceDisplay = other;
    const subscriptions = [
      screen.on("display-removed", ({ id }) => {
        if (id !== show.audienceDisplay?.id) return;
        show.audienceDisplay = undefined;
        void ended(Promise.all([dismissAudience(host, show), place(editor.window, show.ownerWindowState)]));
      }),
      // The display's cable may have been disconnected for a moment.
      screen.on("display-added", (display) => {
        if (show.audienceDisplay) return;
        show.audienceDisplay = display;
        project(host, show, display).catch(() => ended(dismissAudience(host, show)));
      }),
    ];
    show.stopWatchingDisplays = () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
    await project(host, show, other);
    return { audience: show.audience !== undefined };
  } catch (error) {
    await endPresenter(host, show);
    throw error;
  }
}

/**
 * Opens the audience's window on a display. It is closed again if the show has ended or the display was disconnected
 * meanwhile.
 */
async function project(host: SlidesHost, show: PresenterShow, display: Display): Promise<void> {
  const { window, page } = show.presenter;
  await openAudience(host, show, display);
  if (host.show !== show || show.audienceDisplay !== display) await dismissAudience(host, show);
  await window.focus();
  page.focus();
}

export async function swapPresenter(caller: Caller): Promise<boolean> {
  const screen = await caller.host.options.app.system.screen();
  const audience = showPresentedBy(caller)?.audience?.window;
  if (!audience || audience.isDestroyed) return false;
  const { window } = caller.editor;
  const theirs = screen.displayMatching(audience.bounds);
  const ours = screen.displayMatching(window.bounds);
  if (!theirs || !ours || theirs.id === ours.id) return false;
  await place(audience, { bounds: ours.bounds, state: "fullscreen" });
  await place(window, { bounds: theirs.workArea, state: "normal" });
  await window.focus();
  return true;
}

export async function endPresenter(host: SlidesHost, show: PresenterShow | undefined, requireClosed = false) {
  if (!show) return;
  if (requireClosed && show.audience && !(await closeAudienceAccess(host, show.audience))) {
    throw new Error("上一个演示的观众窗口尚未关闭，请关闭后重试");
  }
  if (host.show === show) host.show = undefined;
  show.stopWatchingDisplays?.();
  await dismissAudience(host, show);
  await ended(place(show.presenter.window, show.ownerWindowState));
}
