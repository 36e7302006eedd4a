/**
 * Decides what happens when the main window is closed: the program quits, the window is hidden to the tray, or the
 * person is asked.
 */
import type { DesktopPayload } from "../../shared/desktop/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { appendLog } from "../base/index.ts";
import type { ShellHost } from "./host.ts";

type Submission = DesktopPayload<"closeDialog.submit">;

const ACTIONS = ["tray", "quit"] as const;
const QUESTION = {
  type: "question",
  message: "关闭窗口时，您希望如何处理？",
  options: ["最小化到托盘（继续运行）", "直接退出（关闭应用）"],
  checkbox: { label: "不再提示" },
  buttons: ["确定", "取消"],
} as const;

export class CloseAction {
  readonly #host: ShellHost;
  readonly #showHint: (title: string, body: string) => boolean;
  /** Closes the question. Set while it is open. */
  #question: AbortController | undefined;

  /** `showHint` returns whether the hint was shown. */
  constructor(host: ShellHost, showHint: (title: string, body: string) => boolean) {
    this.#host = host;
    this.#showHint = showHint;
    // A quit may ask questions of its own, which would have to wait for this one.
    host.app.on("before-quit", () => this.#question?.abort());
  }

  /** Decides on a close. Called for every close of the main window. */
  decide(): void {
    // macOS has no tray for the program. Cmd+Q arrives as a close, too, and must quit.
    const hasTray = this.#host.installation.system !== "darwin";
    const stored = hasTray ? this.#host.preferences.read("close-action") : "quit";
    appendLog(`[main] close-action resolved: ${stored || "ask (unset)"}`, "INFO", "main");
    if (stored === "quit") {
      void this.#host.app.quit();
    } else if (stored === "tray") {
      appendLog("[main] hideToTrayAndHint (close-action=tray)", "INFO", "main");
      this.#hideToTrayAndHint();
    } else {
      void this.#showCloseConfirmation();
    }
  }

  handleCloseDialogSubmit({ action, dontAskAgain }: Submission): void {
    log(`submit action=${action} dontAskAgain=${dontAskAgain}`);
    this.#question?.abort();
    if (dontAskAgain) this.#remember("close-action", action);
    if (action === "quit") void this.#host.app.quit();
    else this.#hideToTrayAndHint();
  }

  async #showCloseConfirmation(): Promise<void> {
    const { app, mainWindow } = this.#host;
    mainWindow.bringToFront();
    if (this.#question) return log("already open, focusing");
    log("showing close-confirmation dialog");
    this.#question = new AbortController();
    const answer = await app.dialogs
      .showMessageBox({ ...QUESTION, signal: this.#question.signal }, mainWindow.getMainWindow())
      .catch((error) => appendLog(`[close-dialog] failed to load: ${errorMessage(error)}`, "ERROR", "close-dialog"));
    this.#question = undefined;
    if (answer?.button !== 0) return;
    this.handleCloseDialogSubmit({ action: ACTIONS[answer.option ?? 0] ?? "tray", dontAskAgain: answer.checked });
  }

  #hideToTrayAndHint(): void {
    const { mainWindow, preferences } = this.#host;
    mainWindow.hideToTray();
    if (preferences.read("hide-to-tray-hinted") === true) return;
    if (this.#showHint("Lumaro", "仍在后台运行")) this.#remember("hide-to-tray-hinted", true);
  }

  /** Stores the choice. If that fails, the question or the hint is only shown again. */
  #remember(key: "close-action" | "hide-to-tray-hinted", value: string | boolean): void {
    try {
      this.#host.preferences.write(key, value);
    } catch (error) {
      appendLog(`[close-dialog] ${key} was not stored: ${errorMessage(error)}`, "WARN", "close-dialog");
    }
  }
}

function log(text: string): void {
  appendLog(`[close-dialog] ${text}`, "INFO", "close-dialog");
}
