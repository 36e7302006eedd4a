/** Runs in all documents, and reports events of the main frame that the debugging protocol doesn't have. */
import type { IsolatedWorld } from "../bridge/line.page.ts";
import type { PageConduct, Shortcut } from "../bridge/wire-messages.ts";
import type { SuppressBrowserHabits } from "./browser-habits.page.ts";

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string; readonly sameDocument: boolean };
  readonly downloadRequest: string | null;
}

export function watchDocument(suppressHabits: SuppressBrowserHabits): void {
  const { desktopLine: line, navigation } = globalThis as unknown as IsolatedWorld & { navigation?: EventTarget };
  if (!line) return void suppressHabits();
  const { post } = line;
  let conduct: PageConduct = { visible: true, inputBlocked: false, interceptedKeys: [] };
  let title = "";

  function swallow(event: Event): void {
    event.stopImmediatePropagation();
    event.preventDefault();
  }

  function onKey(event: KeyboardEvent): void {
    if (!event.isTrusted) return;
    const { key, code, ctrlKey: control, metaKey: meta, shiftKey: shift, altKey: alt } = event;
    // A key without a name belongs to an edit command of the main process, and isn't an input of the person.
    if (!key && !code) return void event.stopImmediatePropagation();
    const modifiers = { control, meta, shift, alt };
    const matches = (shortcut: Shortcut) =>
      shortcut.key.toLowerCase() === key.toLowerCase() &&
      (["control", "meta", "shift", "alt"] as const).every((name) => modifiers[name] === (shortcut[name] ?? false));
    const intercepted = conduct.inputBlocked || conduct.interceptedKeys.some(matches);
    if (intercepted) swallow(event);
    const type = event.type === "keydown" ? "keyDown" : "keyUp";
    const state = { isAutoRepeat: event.repeat, isComposing: event.isComposing, intercepted };
    post({ kind: "input", input: { type, key, code, ...modifiers, ...state } });
  }

  function reportTitle(): void {
    if (document.title === title) return;
    title = document.title;
    post({ kind: "title", title });
  }

  /** Whether an address is blocked as mixed content. In a secure window, the browser does that silently. */
  function isMixedContent(url: string): boolean {
    const isLoopback = /^(127(\.\d+){3}|\[::1\]|(.+\.)?localhost)$/.test(new URL(url).hostname);
    return url.startsWith("http:") && !isLoopback && location.ancestorOrigins[0]?.startsWith("https:") === true;
  }

  /**
   * Prevents links to other schemes, which the browser would open with another program before the main process is
   * notified.
   */
  function keepFromLeavingTheWeb(event: Event): void {
    const { destination, downloadRequest, isTrusted } = event as NavigateEvent;
    if (!isTrusted || destination.sameDocument || downloadRequest !== null) return;
    if (/^https?:/.test(destination.url) && !isMixedContent(destination.url)) return;
    event.preventDefault();
    post({ kind: "outside-navigation", url: destination.url });
  }

  /**
   * Restores the focused element when a frame gets the focus again. A separate window would remember it, but a frame
   * doesn't.
   */
  function keepFocusedElement(): void {
    let leaving: EventTarget | undefined;
    let kept: EventTarget | undefined;
    const noteLeaving = (event: Event) => {
      [leaving] = event.composedPath();
      setTimeout(() => {
        leaving = undefined;
      });
    };
    addEventListener("focusout", noteLeaving, true);
    addEventListener("blur", () => {
      kept = leaving;
    });
    addEventListener("focus", () => {
      if (kept instanceof HTMLElement && document.activeElement === document.body) kept.focus({ preventScroll: true });
      kept = undefined;
    });
  }

  keepFocusedElement();
  line.listen((message) => {
    if (message.kind === "conduct") conduct = message.conduct;
  });
  addEventListener("keydown", onKey, true);
  addEventListener("keyup", onKey, true);
  const mouseTypes = { pointerdown: "mouseDown", pointerup: "mouseUp", wheel: "mouseWheel" } as const;
  for (const name of ["pointerdown", "pointerup", "wheel"] as const) {
    const report = ({ isTrusted, clientX: x, clientY: y }: MouseEvent) => {
      if (isTrusted)
        post({ kind: "input", input: { type: mouseTypes[name], x, y, intercepted: conduct.inputBlocked } });
    };
    addEventListener(name, report, true);
  }
  const blockable =
    "pointerdown pointerup pointermove mousedown mouseup mousemove click dblclick auxclick contextmenu wheel drop";
  for (const type of blockable.split(" ")) {
    const block = (event: Event) => conduct.inputBlocked && event.isTrusted && swallow(event);
    addEventListener(type, block, { capture: true, passive: false });
  }
  for (const type of ["focus", "blur"]) {
    addEventListener(type, ({ isTrusted }) => isTrusted && post({ kind: "focus", focused: document.hasFocus() }));
  }
  addEventListener("DOMContentLoaded", () => {
    reportTitle();
    post({ kind: "focus", focused: document.hasFocus() });
    const changes = { childList: true, subtree: true, characterData: true };
    if (document.head) new MutationObserver(reportTitle).observe(document.head, changes);
  });
  navigation?.addEventListener("navigate", keepFromLeavingTheWeb);
  suppressHabits({
    contextMenu: ({ clientX: x, clientY: y }) => post({ kind: "context-menu", at: { x, y } }),
    linkToWindow: (url) => post({ kind: "link-to-window", url }),
  });
}
