/** The script of a window's own document, the shell. It has a frame for each view, and no content of the program. */
import type { Rectangle, Size } from "../base/rectangles.ts";
import type { createFolderViews } from "../dialogs/folder-view.page.ts";
import type { createForms } from "../dialogs/forms.page.ts";
import type { createSystemPicker } from "../dialogs/system-picker.page.ts";
import type { SuppressBrowserHabits } from "../page/browser-habits.page.ts";
import type { Cutout, ShapeView } from "./cutouts.page.ts";

export interface ViewLayout {
  /** The bounds of the view. Undefined for the window's own page, which fills the window. */
  readonly bounds?: Rectangle;
  readonly visible: boolean;
  /** Whether the view is drawn behind the window's own page, even if it counts as hidden. */
  readonly beneath?: boolean;
  readonly layer: number;
  readonly zoom: number;
  readonly backgroundColor: string;
  readonly cutouts?: readonly Cutout[];
}

export interface FrameTraits {
  /** Whether cookies and storage are separate from those of the default session. */
  readonly inMemory: boolean;
  /** Whether the page is in a sandbox, which can't access the window's other pages or show PDFs. */
  readonly sandboxed: boolean;
  readonly policy: string;
}

export type ShellSignal =
  { readonly kind: "close-asked" } | { readonly kind: "state"; readonly contentSize: Size; readonly focused: boolean };

export type ShellApi = ReturnType<typeof startShell>;

/** A function that the main process adds, sometimes only after this script has started. */
declare const shellSignal: ((json: string) => void) | undefined;

export function startShell(
  suppressHabits: SuppressBrowserHabits,
  makeForms: typeof createForms,
  makeFolderViews: typeof createFolderViews,
  makeSystemPicker: typeof createSystemPicker,
  shapeView: ShapeView,
) {
  const SANDBOX =
    "allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox " +
    "allow-downloads allow-pointer-lock";
  // The frames are in a shadow tree. So they aren't in `parent.frames`, and views can't send messages to each other.
  const stage = document.body.appendChild(document.createElement("main")).attachShadow({ mode: "closed" });
  const boxes = new Map<number, HTMLElement>();
  const frames = new Map<number, HTMLIFrameElement>();
  /** The view that will get the focus, as soon as it has a frame or the dialog above it has closed. */
  let awaitingFocus: number | undefined;
  /** The view that has the focus, or had it last. */
  let holder: number | undefined;
  const signal = (message: ShellSignal) => typeof shellSignal === "function" && shellSignal(JSON.stringify(message));

  /** The state of the focus. Requested whenever a view has gained or lost the focus. */
  function state() {
    noteHolder();
    return { contentSize: { width: innerWidth, height: innerHeight }, focused: document.hasFocus() };
  }
  for (const type of ["resize", "focus", "blur", "visibilitychange"]) {
    addEventListener(type, () => signal({ kind: "state", ...state() }));
  }
  addEventListener("beforeunload", (event) => {
    event.preventDefault();
    signal({ kind: "close-asked" });
  });
  // With only one entry in the history, any frame could close the window by `top.close()` without a question.
  history.pushState(null, "");
  suppressHabits();

  /**
   * Gives the focus to a view. Frames themselves are focused, and not their elements. An element stays focused while
   * the person types in another frame, since that is another process, and the browser would end the input as soon as
   * the element is hidden.
   */
  function focus(id: number): void {
    const frame = document.querySelector("dialog[open]") ? undefined : frames.get(id);
    awaitingFocus = frame ? undefined : id;
    frame?.contentWindow?.focus();
    noteHolder();
  }

  const hasFocus = (id: number) => frames.has(id) && frames.get(id) === stage.activeElement;

  function noteHolder(): void {
    holder = [...frames.keys()].find(hasFocus) ?? holder;
  }

  /**
   * Moves the focus to the window's own page, which is the first one. A hidden view would keep the keys, or take them
   * with it.
   */
  function focusOwnPage(): void {
    const [ownPage] = boxes.keys();
    if (ownPage !== undefined) focus(ownPage);
  }

  function giveFocus(id: number): void {
    if (boxes.get(id)?.inert === false) focus(id);
    else focusOwnPage();
  }

  /** Returns a lost focus to a page, since the shell itself takes no keys unless a dialog is open. */
  function returnLostFocus(): void {
    if (document.activeElement !== document.body || awaitingFocus !== undefined) return;
    if (holder !== undefined) giveFocus(holder);
    else focusOwnPage();
  }
  // The browser takes the focus from a view that has just got it if another view's page begins to load.
  addEventListener("focus", () => setTimeout(returnLostFocus));

  const focusKeeper = {
    remember() {
      awaitingFocus = [...frames.keys()].find(hasFocus) ?? awaitingFocus;
    },
    restore() {
      if (awaitingFocus !== undefined) giveFocus(awaitingFocus);
    },
  };

  return {
    ...makeForms(focusKeeper, makeFolderViews),
    ...makeSystemPicker(),
    focus,
    state,
    /** The work area of the window's display. */
    workArea() {
      const { availLeft = 0, availTop = 0 }: Screen & { availLeft?: number; availTop?: number } = screen;
      return { x: availLeft, y: availTop, width: screen.availWidth, height: screen.availHeight };
    },
    setTitle(title: string) {
      document.title = title;
    },
    place(id: number, { bounds, visible, beneath, layer, zoom, backgroundColor, cutouts = [] }: ViewLayout) {
      const box = boxes.get(id) ?? stage.appendChild(document.createElement("div"));
      boxes.set(id, box);
      const area = bounds
        ? { left: `${bounds.x}px`, top: `${bounds.y}px`, width: `${bounds.width}px`, height: `${bounds.height}px` }
        : { left: "0", top: "0", width: "100%", height: "100%" };
      // With this style, a hidden view keeps its size, and its page keeps its layout.
      const visibility = visible || beneath ? "visible" : "hidden";
      const zIndex = beneath ? -1 : layer;
      Object.assign(box.style, { ...area, position: "absolute", zIndex, visibility, backgroundColor });
      box.style.setProperty("--zoom", String(zoom));
      box.inert = !visible || cutouts.some(({ veil }) => veil);
      shapeView(box, bounds, cutouts);
      if (box.inert && hasFocus(id)) focusOwnPage();
    },
    mount(id: number, { inMemory, sandboxed, policy }: FrameTraits) {
      const frame = document.createElement("iframe");
      frame.style.cssText = "display: block; width: 100%; height: 100%; border: 0; zoom: var(--zoom)";
      frame.allow = policy;
      if (inMemory) frame.setAttribute("credentialless", "");
      if (sandboxed) frame.setAttribute("sandbox", SANDBOX);
      const hadFocus = frames.has(id) ? hasFocus(id) : id === awaitingFocus;
      frames.set(id, frame);
      boxes.get(id)?.querySelector("iframe")?.remove();
      boxes.get(id)?.prepend(frame);
      if (hadFocus) focus(id);
      return frame.isConnected;
    },
    allow(id: number, policy: string) {
      frames.get(id)?.setAttribute("allow", policy);
    },
    /**
     * Focuses a view again after it has changed its process. A focused frame stays focused, but its new document isn't
     * notified. If it moves to the shell's own process, it loses the focus, and keys would have no effect.
     */
    renewFocus(id: number) {
      if (hasFocus(id)) focus(id);
      else returnLostFocus();
    },
    remove(id: number) {
      const hadFocus = hasFocus(id);
      boxes.get(id)?.remove();
      boxes.delete(id);
      frames.delete(id);
      if (hadFocus) focusOwnPage();
    },
  };
}
