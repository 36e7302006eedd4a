/**
 * A small figure above all windows. It shows whether an agent is working and, while the main window isn't visible,
 * which tasks have ended and what agents ask. All of its data comes from the conversation page.
 */
import type { DesktopApp, DesktopPage } from "@quorvel/desktop";
import {
  type DesktopData,
  type DesktopPetActionResult,
  type DesktopPetInteractionAction,
  type DesktopPetInteractionItem,
  type DesktopPetProgress,
  type DesktopPetTaskItem,
  desktopPetInteractionActionSchema,
  PET_CHANNELS,
  type PetNotice,
  petNoticeSchema,
} from "../../shared/desktop/index.ts";
import { AsyncMutex, type Deferred, deferred, ended, errorMessage, withDeadline } from "../../shared/index.ts";
import { appendLog, type Installation, type LogLevel, type Preferences } from "../base/index.ts";
import type { MainWindow } from "../window/index.ts";
import { PetWindow } from "./pet-window.ts";

interface PetHost {
  readonly app: DesktopApp;
  readonly installation: Installation;
  readonly preferences: Preferences;
  readonly mainWindow: MainWindow;
  /** Suppresses the system's notifications while the guard returns true. */
  readonly setNotificationGuard: (guard: (() => boolean) | null) => void;
  /** The operating system. Only Windows has the pet. */
  readonly system: NodeJS.Platform;
}

const ANSWER_LIMIT_MS = 30_000;
const NO_MAIN_WINDOW = "Quorvel 主窗口暂不可用，请重试";

function log(text: string, level: LogLevel): void {
  appendLog(`[desktop-pet] ${text}`, level, "desktop-pet");
}

export class DesktopPet {
  readonly #host: PetHost;
  /** Makes opening and closing wait for each other. */
  readonly #changes = new AsyncMutex();
  readonly #answers = new Map<string, Deferred<DesktopPetActionResult>>();
  #isInitialized = false;
  #window: PetWindow | undefined;
  /** Whether the pet is hidden until it is enabled again, or until the next start. */
  #sessionHidden = false;
  #sessionDisabledByFailure = false;

  #taskActive = false;
  #progress: DesktopPetProgress | null = null;
  #tasks: readonly DesktopPetTaskItem[] = [];
  /** The threads whose results were dismissed. They stay hidden for as long as the page goes on reporting them. */
  #clearedThreads = new Set<string>();
  #tasksDismissedAt: number | undefined;
  #interaction: DesktopPetInteractionItem | null = null;

  constructor(host: PetHost) {
    this.#host = host;
  }

  get #isEnabled(): boolean {
    return this.getDesktopPetState().enabled;
  }

  get #isIntroCompleted(): boolean {
    return this.#host.preferences.read("desktop-pet-intro-completed-v1") === true;
  }

  getDesktopPetState(): DesktopData<"pet.getState"> {
    const supported = this.#host.system === "win32";
    const isWanted = this.#host.preferences.read("desktop-pet-enabled") === true;
    return {
      supported,
      enabled: supported && isWanted && !this.#sessionDisabledByFailure,
      introCompleted: this.#isIntroCompleted,
    };
  }

  async setDesktopPetEnabled(isEnabled: boolean): Promise<DesktopData<"pet.getState">> {
    const { system, preferences, mainWindow } = this.#host;
    if (system !== "win32") throw new Error("Desktop pet is supported on Windows only");
    preferences.write("desktop-pet-enabled", isEnabled);
    if (isEnabled) {
      this.#sessionHidden = false;
      this.#sessionDisabledByFailure = false;
    } else this.#forgetFeeds();
    try {
      await this.#openOrClose();
    } catch (error) {
      this.#disableAfterFailure();
      throw error;
    }
    const state = this.getDesktopPetState();
    mainWindow.send({ type: "pet-state", enabled: state.enabled });
    if (state.enabled) mainWindow.send({ type: "pet-feed-requested" });
    return state;
  }

  publishDesktopPetProgress(progress: DesktopPetProgress | null): void {
    if (!this.#isEnabled) return;
    this.#progress = progress;
    this.#show();
  }

  publishDesktopPetActivity(isActive: boolean): void {
    if (!this.#isEnabled || isActive === this.#taskActive) return;
    this.#taskActive = isActive;
    this.#show();
  }

  publishDesktopPetTaskPopup(items: readonly DesktopPetTaskItem[]): void {
    if (!this.#isEnabled) return;
    const stillCleared = items.filter(({ threadId }) => this.#clearedThreads.has(threadId));
    this.#clearedThreads = new Set(stillCleared.map(({ threadId }) => threadId));
    this.#tasks = items.filter((item) => !stillCleared.includes(item));
    this.#show();
  }

  /** Shows results again after the person has dismissed them. Only a new message does this, not a new result. */
  resumeDesktopPetTaskPopup(sentAt: number): void {
    if (this.#tasksDismissedAt === undefined || sentAt <= this.#tasksDismissedAt) return;
    this.#tasksDismissedAt = undefined;
    this.#show();
  }

  publishDesktopPetInteractionPopup(item: DesktopPetInteractionItem | null): void {
    if (!this.#isEnabled) return;
    this.#interaction = item;
    this.#show();
  }

  publishDesktopPetInteractionPopupActionResult(result: DesktopPetActionResult): void {
    this.#answers.get(result.actionId)?.resolve(result);
  }

  /** Starts the pet. Called once the main window exists, from which the pet's is opened. */
  initializeDesktopPet(): void {
    if (this.#isInitialized) return;
    this.#isInitialized = true;
    const { app, mainWindow, setNotificationGuard } = this.#host;
    setNotificationGuard(() => this.#isEnabled && this.#window !== undefined);
    mainWindow.getMainWindow()?.on("state-changed", () => this.#show());
    app.messages.on(PET_CHANNELS.notice, ({ page }, notice) => {
      const read = petNoticeSchema.safeParse(notice);
      if (this.#isOwn(page) && read.success) this.#hear(read.data);
    });
    app.messages.handle(PET_CHANNELS.action, ({ page }, action) => {
      if (!this.#isOwn(page)) throw new Error("Only the pet answers for the person");
      return this.#passOn(desktopPetInteractionActionSchema.parse(action));
    });
    // After a sleep, the pet's page is reloaded to restart its animations and an unfinished introduction. This isn't
    // done during a question, since an answer that is being typed would be lost.
    app.system.power.on("resume", () => {
      if (this.#window && !this.#interaction) void ended(this.#window.page.reload());
    });
    this.#openOrClose().catch((error) => {
      log(`startup open failed: ${errorMessage(error)}`, "ERROR");
      this.#disableAfterFailure();
    });
  }

  disposeDesktopPet(): void {
    this.#host.setNotificationGuard(null);
    this.#hide();
  }

  #isOwn(page: DesktopPage): boolean {
    return page === this.#window?.page;
  }

  #openOrClose(): Promise<void> {
    return this.#changes.run(async () => {
      const isWanted = () => this.#isEnabled && !this.#sessionHidden;
      if (isWanted() && !this.#window) await this.#open();
      // The person may have switched the pet off while its window was opening.
      if (!isWanted()) this.#closeWindow();
    });
  }

  async #open(): Promise<void> {
    const { mainWindow: main, installation, preferences } = this.#host;
    const screen = await main.watchDisplays();
    const mainWindow = main.getMainWindow();
    if (!mainWindow || !screen) throw new Error("There is nothing to open the pet's window from");
    const window = await PetWindow.open({
      installation,
      preferences,
      mainWindow,
      screen,
      onClosedByPerson: () => this.#hide(),
      onCrashed: () => {
        log("renderer crashed; closing pet window", "WARN");
        this.#disableAfterFailure();
      },
      onResized: () => this.#show(),
    });
    this.#window = window;
    try {
      await window.load();
    } catch (error) {
      // If the window has been closed meanwhile, the failure to load its page is expected.
      if (this.#window === window) throw error;
    }
  }

  #closeWindow(): void {
    const window = this.#window;
    this.#window = undefined;
    window?.close();
  }

  #hide(): void {
    this.#sessionHidden = true;
    this.#closeWindow();
  }

  #forgetFeeds(): void {
    this.#taskActive = false;
    this.#progress = null;
    this.#tasks = [];
    this.#clearedThreads.clear();
    this.#interaction = null;
  }

  /**
   * Switches the pet off for this run after a failure. The preference is kept, so the pet appears again at the next
   * start.
   */
  #disableAfterFailure(): void {
    this.#sessionDisabledByFailure = true;
    this.#forgetFeeds();
    this.#closeWindow();
    this.#host.mainWindow.send({ type: "pet-state", enabled: false });
  }

  #show(): void {
    const main = this.#host.mainWindow.getMainWindow();
    // While the main window is visible, the pet doesn't show the same results a second time.
    const isMainInSight = main?.isVisible === true && main.state !== "minimized";
    this.#window?.show({
      height: this.#window.petHeight,
      mode: this.#isIntroCompleted ? "idle" : "intro",
      taskActive: this.#taskActive,
      progress: this.#progress,
      dragging: this.#window.isDragging,
      waitingThreadId: this.#interaction?.interaction.threadId ?? null,
      tasks: isMainInSight || this.#tasksDismissedAt !== undefined ? [] : this.#tasks,
      interaction: isMainInSight ? null : this.#interaction,
    });
  }

  #hear(notice: PetNotice): void {
    const { mainWindow, preferences } = this.#host;
    switch (notice.kind) {
      case "ready":
        this.#window?.measureFrame();
        break;
      case "intro-completed":
        preferences.write("desktop-pet-intro-completed-v1", true);
        break;
      case "drag": {
        const wasDragging = this.#window?.isDragging;
        this.#window?.follow(notice);
        if (this.#window?.isDragging === wasDragging) return;
        break;
      }
      case "resize":
        this.#window?.makeRoom(notice);
        return;
      case "menu":
        if (notice.action === "open") mainWindow.restoreFromTray();
        else if (notice.action === "hide") this.#hide();
        else void ended(this.setDesktopPetEnabled(false));
        return;
      case "dismiss-tasks":
        this.#tasksDismissedAt = Date.now();
        break;
      case "clear-tasks":
        for (const { threadId } of this.#tasks) this.#clearedThreads.add(threadId);
        this.#tasks = [];
        mainWindow.send({ type: "pet-results-cleared" });
        break;
      case "open-thread":
        this.#openThread(notice.threadId);
        return;
      case "open-file":
        this.#openFile(notice.threadId, notice.index);
        return;
      case "dismiss-interaction":
        if (notice.requestId !== this.#interaction?.interaction.requestId) return;
        this.#interaction = null;
        mainWindow.send({ type: "pet-interaction-dismissed", requestId: notice.requestId });
    }
    this.#show();
  }

  #openThread(threadId: string): void {
    const { mainWindow } = this.#host;
    const shown = [this.#interaction?.interaction, ...this.#tasks];
    if (!shown.some((one) => one?.threadId === threadId)) return;
    mainWindow.restoreFromTray();
    mainWindow.send({ type: "thread-activation", threadId });
  }

  #openFile(threadId: string, index: number): void {
    const { mainWindow } = this.#host;
    const file = this.#tasks.find((task) => task.threadId === threadId)?.files?.[index];
    if (!file) return;
    mainWindow.restoreFromTray();
    mainWindow.send({ type: "pet-file-opened", threadId, path: file.path, kind: file.kind });
  }

  /** Sends an action to the conversation page, and returns its result. */
  async #passOn(action: DesktopPetInteractionAction): Promise<DesktopPetActionResult> {
    const { actionId, requestId } = action;
    const { mainWindow } = this.#host;
    if (requestId !== this.#interaction?.interaction.requestId) return { actionId, status: "already-resolved" };
    const unavailable: DesktopPetActionResult = { actionId, status: "error", message: NO_MAIN_WINDOW };
    if (!mainWindow.getMainWindow()) return unavailable;
    const answer = deferred<DesktopPetActionResult>();
    this.#answers.set(actionId, answer);
    mainWindow.send({ type: "pet-interaction-action", action });
    const result = await withDeadline(answer.promise, ANSWER_LIMIT_MS, () => unavailable);
    this.#answers.delete(actionId);
    return result;
  }
}
