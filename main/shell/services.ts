/** The shell's services that have a state. They are created before the main window. */
import { AutoStart } from "./auto-start.ts";
import { CloseAction } from "./close-action.ts";
import { BrowserTabs } from "./embedded/browser-tabs.ts";
import { TessaryView } from "./embedded/tessary-view.ts";
import { EmbeddedViewManager } from "./embedded/view-manager.ts";
import type { ShellHost } from "./host.ts";
import { Notifications } from "./notifications.ts";
import { Pyxant } from "./pyxant.ts";
import { SleepBlocking } from "./sleep-blocking.ts";
import { NativeSpeech } from "./speech.ts";
import { AppTray } from "./tray.ts";

export type ShellServices = ReturnType<typeof createShellServices>;

export function createShellServices(host: ShellHost) {
  const tray = new AppTray(host);
  const notifications = new Notifications(host, tray);
  const views = new EmbeddedViewManager();
  const showHint = (title: string, body: string) =>
    !notifications.shouldSuppressSystemNotifications() && tray.showBalloon(title, body);
  return {
    host,
    tray,
    notifications,
    views,
    browserTabs: new BrowserTabs(host, views),
    tessary: new TessaryView(host, views),
    closeAction: new CloseAction(host, showHint),
    autoStart: new AutoStart(host),
    sleepBlocking: new SleepBlocking(host),
    pyxant: new Pyxant(host),
    speech: new NativeSpeech(),
  } as const;
}
