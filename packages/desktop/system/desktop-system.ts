/** The functions of the desktop outside of the program's windows. If one isn't available, its result is `Unsupported`. */

import type { Size } from "../base/rectangles.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore } from "../base/waiting.ts";
import type { Browser } from "../browser/browser.ts";
import { type LoginItem, loginItem } from "../launching/login-item.ts";
import { writeShortcut } from "../launching/shortcut.ts";
import { registerUrlScheme } from "../launching/url-schemes.ts";
import { createTray } from "../tray/create-tray.ts";
import type { Tray, TrayOptions } from "../tray/tray.ts";
import type { ApplicationMenuItem } from "./application-menu.ts";
import { Clipboard } from "./clipboard.ts";
import { obtainKey } from "./key-store.ts";
import { type NotificationOptions, type ShownNotification, showNotification } from "./notifications.ts";
import { openExternal, openPath, showItemInFolder } from "./opener.ts";
import { Power } from "./power.ts";
import { DesktopScreen } from "./screen.ts";
import { StringCipher } from "./string-cipher.ts";
import { SystemPage } from "./system-page.ts";

export class DesktopSystem {
  readonly clipboard: Clipboard;
  readonly openExternal = openExternal;
  readonly openPath = openPath;
  readonly showItemInFolder = showItemInFolder;
  readonly #appName: string;
  readonly #page: SystemPage;
  readonly #obtainKey: () => Promise<Uint8Array | undefined>;
  #key: Promise<Uint8Array | undefined> | undefined;
  #screen: Promise<DesktopScreen> | undefined;
  #power: Power | undefined;

  /** @internal */
  constructor(browser: () => Browser, appName: string, userDataFolder: string) {
    this.#appName = appName;
    this.#page = new SystemPage(browser, appName);
    this.clipboard = new Clipboard(this.#page);
    this.#obtainKey = () => obtainKey(appName, userDataFolder);
  }

  get power(): Power {
    this.#power ??= new Power(this.#appName);
    return this.#power;
  }

  /** The displays and the theme. This is always the same object, which is up to date as soon as it is there. */
  screen(): Promise<DesktopScreen> {
    this.#screen ??= DesktopScreen.open(this.#page).catch((error) => {
      this.#screen = undefined;
      throw error;
    });
    return this.#screen;
  }

  /** A language tag such as "zh-CN". */
  async locale(): Promise<string> {
    // The environment has priority, since the browser returns English for all languages whose package isn't installed.
    const { LANGUAGE, LC_ALL, LC_MESSAGES, LANG } = process.platform === "linux" ? process.env : {};
    const named = /^[a-z]{2,3}(_[A-Z]{2})?\b/.exec(LANGUAGE || LC_ALL || LC_MESSAGES || LANG || "");
    return named?.[0].replace("_", "-") ?? this.#page.call("locale");
  }

  showNotification(options: NotificationOptions): Promise<ShownNotification | Unsupported> {
    return showNotification(this.#page, options);
  }

  /** Encryption with a key that the operating system keeps for the user. */
  async stringCipher(): Promise<StringCipher | Unsupported> {
    this.#key ??= this.#obtainKey();
    const key = await this.#key;
    return key ? new StringCipher(key) : unsupported("string-encryption");
  }

  /** The size of a picture. Undefined if the bytes can't be decoded. */
  async imageSize(bytes: Uint8Array): Promise<Size | undefined> {
    return await this.#page.call("imageSize", Buffer.from(bytes).toString("base64")).catch(ignore);
  }

  /** Creates an icon in the tray. It is removed when the program ends. */
  createTray(options: TrayOptions, system = process.platform): Promise<Tray | Unsupported> {
    return createTray(this.#page, system, options, () => this.power.endSession());
  }

  loginItem(command: readonly string[], system = process.platform): LoginItem {
    return loginItem({ system, name: this.#appName, command });
  }

  /** Registers a URL scheme. Only one is registered at a time, since the desktop stores all in one file. */
  registerUrlScheme(scheme: string, command: readonly string[], system = process.platform) {
    return registerUrlScheme({ system, name: this.#appName, command }, scheme);
  }

  /** Writes a `.lnk` file that runs `command`. Only for Windows. */
  writeShortcut(path: string, command: readonly string[]): Promise<void> {
    return writeShortcut({ system: "win32", name: this.#appName, command }, path);
  }

  setAppUserModelId(_id: string): Unsupported {
    return unsupported("app-identity");
  }

  registerGlobalShortcut(): Unsupported {
    return unsupported("global-shortcut");
  }

  setApplicationMenu(_menus: readonly ApplicationMenuItem[]): Unsupported {
    return unsupported("application-menu");
  }

  showAboutPanel(): Unsupported {
    return unsupported("about-panel");
  }

  microphoneAccess(): Unsupported {
    return unsupported("microphone-status");
  }

  setBadge(): Unsupported {
    return unsupported("badge");
  }

  startCrashReporter(): Unsupported {
    return unsupported("crash-reporter");
  }

  /** @internal */
  dispose(): void {
    this.#power?.dispose();
  }
}
