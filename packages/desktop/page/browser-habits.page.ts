/** Disables the browser's own shortcuts, menu, zoom, tabs and file drops in the program's windows. */

export type SuppressBrowserHabits = typeof suppressBrowserHabits;

/** The listeners that replace default actions of the browser. */
interface HabitListeners {
  contextMenu?(event: MouseEvent): void;
  /** Called when a link should open in a new window. By default, the page requests one, as with a script. */
  linkToWindow?(url: string): void;
}

export function suppressBrowserHabits({
  contextMenu,
  linkToWindow = (url) => void open(url, "", "noopener"),
}: HabitListeners = {}): void {
  const isMac = navigator.platform.startsWith("Mac");

  function isBrowserShortcut({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
    if (/^(F\d+|Browser\w+)$/.test(key)) return !(altKey && key === "F4");
    if (key === "Escape") return shiftKey;
    // With Option, the key's name on macOS is the accented letter or the symbol, so its code is used.
    if (altKey && isMac) return metaKey && /^(Key[BCFIJU]|Arrow(Left|Right))$/.test(code);
    if (altKey) return !ctrlKey && ["ArrowLeft", "ArrowRight", "Home"].includes(key);
    if (!(isMac ? metaKey : ctrlKey)) return false;
    if (shiftKey) return /^([bcdgijmnoprt+_]|Delete)$/i.test(key);
    const historyKey = isMac ? "y" : "h";
    return key.toLowerCase() === historyKey || /^[defgjklnoprstu0-9=+,[\]-]$/i.test(key);
  }

  function linkForNewWindow(event: MouseEvent): HTMLAnchorElement | undefined {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || link.protocol === "javascript:" || link.hasAttribute("download") || event.button > 1) return;
    if (event.target instanceof HTMLElement && event.target.isContentEditable) return;
    const byUser = event.button === 1 || event.shiftKey || (isMac ? event.metaKey : event.ctrlKey);
    return byUser || (link.target === "_blank" && !link.relList.contains("opener")) ? link : undefined;
  }

  function isFileDrag({ target, dataTransfer }: DragEvent): boolean {
    const isFileInput = target instanceof HTMLInputElement && target.type === "file";
    return !isFileInput && dataTransfer?.types.includes("Files") === true;
  }

  /**
   * Prevents an event's default action after the page's own listeners, which must not notice it. They can stop the
   * event at any node, so there is a listener at each of them.
   */
  function suppress<Type extends keyof WindowEventMap>(
    type: Type,
    concerns: (event: WindowEventMap[Type]) => unknown,
    instead?: (event: WindowEventMap[Type]) => void,
  ): void {
    const follow = (event: WindowEventMap[Type]) => {
      if (!event.isTrusted || !concerns(event)) return;
      const passed = new AbortController();
      const atNode = (heard: Event) => {
        const isLastStop =
          event.cancelBubble || (event.currentTarget === window && event.eventPhase === Event.BUBBLING_PHASE);
        if (heard !== event || !isLastStop || event.defaultPrevented) return;
        event.preventDefault();
        instead?.(event);
      };
      for (const node of event.composedPath()) {
        for (const capture of [true, false]) {
          node.addEventListener(type, atNode, { capture, passive: false, signal: passed.signal });
        }
      }
      setTimeout(() => passed.abort());
    };
    addEventListener(type, follow, { capture: true, passive: false });
  }

  suppress("keydown", isBrowserShortcut);
  suppress("contextmenu", () => true, contextMenu);
  // This would zoom the whole window including its views, and the browser would remember it.
  suppress("wheel", (event) => event.ctrlKey);
  // The mouse buttons for back and forward would use the history that all views of a window have in common.
  suppress("mouseup", (event) => event.button > 2);
  suppress("dragover", isFileDrag, ({ dataTransfer }) => {
    if (dataTransfer) dataTransfer.dropEffect = "none";
  });
  for (const type of ["click", "auxclick"] as const) {
    suppress(type, linkForNewWindow, (event) => {
      const link = linkForNewWindow(event);
      if (link) linkToWindow(link.href);
    });
  }
}
