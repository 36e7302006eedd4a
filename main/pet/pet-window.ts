/**
 * The pet's window. It is small and in a corner, grows while the pet shows messages, and can be moved by the person.
 */
import type { DesktopPage, DesktopScreen, DesktopWindow, Rectangle, Size } from "@quorvel/desktop";
import { PET_CHANNELS, type PetNotice, type PetStateMessage } from "../../shared/desktop/index.ts";
import { bridgePath, type Installation, type Preferences, pagePath } from "../base/index.ts";
import { boundsWithoutMessages, boundsWithRoom, type PetPlacement, restingBounds } from "./placement.ts";

export type Drag = Extract<PetNotice, { kind: "drag" }>;

interface PetWindowOptions {
  readonly installation: Installation;
  readonly preferences: Preferences;
  readonly mainWindow: DesktopWindow;
  readonly screen: DesktopScreen;
  /** Called when the person has closed the pet with its close button. */
  readonly onClosedByPerson: () => void;
  readonly onCrashed: () => void;
  /** Called when the pet's height has changed, because of another display or another resolution. */
  readonly onResized: () => void;
}

/** The colour of the title bar that the browser draws above the page, so that both look like one card. */
const BACKGROUND = "#202124";
/** The minimum distance of a drag in px. A shorter movement counts as a click. */
const DRAG_THRESHOLD = 6;
/**
 * How long a window must stay in place before its position is stored. It reports many positions while it is being
 * moved.
 */
const SETTLED_AFTER_MS = 500;

export class PetWindow {
  readonly #options: PetWindowOptions;
  readonly #window: DesktopWindow;
  /** The window's bounds while the pet shows no messages. */
  #resting: Rectangle;
  #room: Size = { width: 0, height: 0 };
  /** The size of the browser's frame around the page. */
  #frame: Size = { width: 0, height: 0 };
  /** The bounds that were last set. If the window is elsewhere, the person has moved it. */
  #placed: Rectangle;
  #drag: { readonly from: Drag; readonly bounds: Rectangle; readonly hasMoved: boolean } | undefined;
  #settling: NodeJS.Timeout | undefined;
  #isClosed = false;

  /** Opens the window. The caller loads its page, since listeners to the page need the window first. */
  static async open(options: PetWindowOptions): Promise<PetWindow> {
    const { installation, preferences, mainWindow, screen } = options;
    const bounds = restingBounds(preferences.read("desktop-pet-placement"), screen.displays);
    if (!bounds) throw new Error("There is no display to stand on");
    const hadFocus = mainWindow.isFocused;
    const window = await mainWindow.createFloatingWindow({
      title: "Lumaro 桌面宠物",
      bounds,
      backgroundColor: BACKGROUND,
      bridge: {
        script: { path: bridgePath(installation, "pet") },
        channels: [PET_CHANNELS.notice, PET_CHANNELS.action],
      },
    });
    // The browser gives the focus to each new window, so it is returned.
    if (hadFocus) void mainWindow.focus();
    return new PetWindow(options, window, bounds);
  }

  private constructor(options: PetWindowOptions, window: DesktopWindow, bounds: Rectangle) {
    this.#options = options;
    this.#window = window;
    this.#resting = bounds;
    this.#placed = bounds;
    const { screen, onClosedByPerson, onCrashed } = options;
    const stops = [
      screen.on("display-changed", () => this.#standAgain()),
      screen.on("display-removed", () => this.#standAgain()),
    ];
    window.on("move", () => this.#noteMove());
    window.on("closed", () => {
      for (const stop of stops) stop();
      clearTimeout(this.#settling);
      if (!this.#isClosed) onClosedByPerson();
    });
    window.page.on("renderer-gone", onCrashed);
  }

  get page(): DesktopPage {
    return this.#window.page;
  }

  get petHeight(): number {
    return this.#resting.height - this.#frame.height;
  }

  get isDragging(): boolean {
    return this.#drag?.hasMoved === true;
  }

  load(): Promise<void> {
    return this.page.loadFile(pagePath(this.#options.installation, "pet"));
  }

  /**
   * Measures the frame. Must not be called while the window is being resized, since its outer and inner size change one
   * after the other.
   */
  measureFrame(): void {
    const { bounds, contentSize } = this.#window;
    this.#frame = { width: bounds.width - contentSize.width, height: bounds.height - contentSize.height };
  }

  show(state: PetStateMessage): void {
    this.page.send(PET_CHANNELS.state, state);
  }

  close(): void {
    this.#isClosed = true;
    this.#window.destroy();
  }

  /** Enlarges the window for the pet's messages. */
  makeRoom(room: Size): void {
    this.#room = room;
    // While the person drags the pet, the window keeps its size.
    if (!this.isDragging) this.#place();
  }

  follow(drag: Drag): void {
    if (drag.phase === "start") this.#drag = { from: drag, bounds: this.#window.bounds, hasMoved: false };
    if (!this.#drag) return;
    const { from, bounds } = this.#drag;
    const [dx, dy] = [drag.x - from.x, drag.y - from.y];
    const hasMoved = this.#drag.hasMoved || Math.abs(dx) + Math.abs(dy) > DRAG_THRESHOLD;
    this.#drag = drag.phase === "end" ? undefined : { from, bounds, hasMoved };
    if (!hasMoved) return;
    this.#placed = { ...bounds, x: bounds.x + dx, y: bounds.y + dy };
    if (drag.phase === "end") this.#settleAt(this.#placed);
    else void this.#window.setBounds(this.#placed);
  }

  #place(): void {
    const area = this.#options.screen.displayMatching(this.#resting)?.workArea;
    if (!area) return;
    const { width, height } = this.#room;
    const room = { width: width && width + this.#frame.width, height };
    this.#placed = boundsWithRoom(this.#resting, room, area);
    void this.#window.setBounds(this.#placed);
  }

  #standAgain(): void {
    const area = this.#options.screen.displayMatching(this.#resting)?.workArea;
    if (!area) return;
    this.#resting = boundsWithoutMessages(this.#resting, area);
    this.#place();
    this.#options.onResized();
  }

  /**
   * Handles a move of the window. The browser may animate a move by this program, so only another final position was
   * chosen by the person.
   */
  #noteMove(): void {
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => {
      const { bounds } = this.#window;
      const isElsewhere = bounds.x !== this.#placed.x || bounds.y !== this.#placed.y;
      if (isElsewhere && !this.#drag) this.#settleAt(bounds);
    }, SETTLED_AFTER_MS).unref();
  }

  #settleAt(bounds: Rectangle): void {
    const display = this.#options.screen.displayMatching(bounds);
    if (!display) return;
    this.#resting = boundsWithoutMessages(bounds, display.workArea);
    const placement: PetPlacement = { displayId: display.id, ...this.#resting };
    this.#options.preferences.write("desktop-pet-placement", placement);
    this.#place();
    this.#options.onResized();
  }
}
