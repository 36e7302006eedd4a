/** An invisible page. Only this page has the permissions for the clipboard, notifications and displays. */
import { Observable } from "../base/events.ts";
import { callText } from "../base/script-text.ts";
import { deferred, within } from "../base/waiting.ts";
import type { Browser, Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { evaluate } from "../browser/evaluate.ts";
import { type SystemApi, type SystemSignal, startSystemPage } from "./system-page.page.ts";

const START_LIMIT_MS = 60_000;

export class SystemPage extends Observable<{ signal: [SystemSignal] }> {
  readonly #browser: () => Browser;
  /**
   * The origin of the page. Notifications show its host, so it contains the program's name, one level below the private
   * schemes' hosts.
   */
  readonly #origin: string;
  #channel: Promise<Channel> | undefined;

  constructor(browser: () => Browser, appName: string) {
    super();
    this.#origin = `https://${appName.toLowerCase().replace(/[^a-z0-9]/g, "") || "system"}.app.localhost`;
    this.#browser = browser;
  }

  /** Calls a function of the page. The page is opened when it is first needed, and again if it has crashed. */
  async call<Method extends keyof SystemApi>(method: Method, ...args: Parameters<SystemApi[Method]>) {
    this.#channel ??= this.#open(this.#browser()).catch((error) => {
      this.#channel = undefined;
      throw error;
    });
    const expression = `system.${method}(...${JSON.stringify(args)})`;
    return evaluate<Awaited<ReturnType<SystemApi[Method]>>>(await this.#channel, expression, { userGesture: true });
  }

  async #open(browser: Browser): Promise<Channel> {
    const target = await openWithoutWindow(browser);
    const { id, channel } = target;
    const started = deferred();
    const release = browser.claimFrame(id, {
      route: (request) => request.answer(200, [["Content-Type", "text/html"]], Buffer.from("<!doctype html>")),
      crashed: () => browser.closeTarget(target),
    });
    channel.on("closed", () => {
      release();
      this.#channel = undefined;
    });
    channel.on("Page.frameNavigated", ({ frame }) => frame.securityOrigin === this.#origin && started.resolve());
    channel.on("Runtime.bindingCalled", ({ payload }) => this.events.emit("signal", JSON.parse(payload)));
    await Promise.all([
      browser.channel.send("Browser.grantPermissions", {
        origin: this.#origin,
        permissions: ["clipboardReadWrite", "clipboardSanitizedWrite", "notifications", "windowManagement"],
      }),
      channel.send("Page.enable", {}),
      channel.send("Runtime.enable"),
      channel.send("Runtime.addBinding", { name: "systemSignal" }),
      // Only a page with the focus may use the clipboard.
      channel.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
    ]);
    await channel.send("Page.navigate", { url: `${this.#origin}/` });
    await within(START_LIMIT_MS, "Opening the system page", started.promise);
    await evaluate(channel, `void (globalThis.system = ${callText(startSystemPage)})`);
    return channel;
  }
}

/**
 * Opens the page without a window. The browser only does this if there is another page, so before the first window, a
 * minimised one is opened for a moment.
 */
async function openWithoutWindow(browser: Browser): Promise<Target> {
  const openHidden = () => browser.openBlankTarget({ hidden: true, background: true });
  return openHidden().catch(async () => {
    const standIn = await browser.openBlankTarget({ newWindow: true, background: true, windowState: "minimized" });
    return openHidden().finally(() => browser.closeTarget(standIn));
  });
}
