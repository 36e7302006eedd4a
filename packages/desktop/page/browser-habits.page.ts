/** Keeps the browser's own shortcuts, menu and file drops from working in the program's windows. */

export type SuppressBrowserHabits = typeof suppressBrowserHabits;

export function suppressBrowserHabits(onContextMenu?: (event: MouseEvent) => void): void {
  const isMac = navigator.platform.startsWith("Mac");

  function isBrowserShortcut({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
    if (/^(F\d+|Browser\w+)$/.test(key)) return !(altKey && key === "F4");
    if (altKey) return !isMac && !ctrlKey && ["ArrowLeft", "ArrowRight", "Home"].includes(key);
    if (!(isMac ? metaKey : ctrlKey)) return false;
    return (shiftKey ? /^[bcdgijmnoprt+_]$/i : /^[defgjklnoprstu0-9=+[\]-]$/i).test(key);
  }

  /** Listens after all of the page's own listeners, which must find the event untouched. */
  function afterPage<Type extends keyof WindowEventMap>(type: Type, act: (event: WindowEventMap[Type]) => void): void {
    const last = (event: WindowEventMap[Type]) => {
      if (event.isTrusted && !event.defaultPrevented) act(event);
    };
    const moveToEnd = () => {
      removeEventListener(type, last);
      addEventListener(type, last);
    };
    addEventListener(type, moveToEnd, true);
  }

  afterPage("keydown", (event) => {
    if (isBrowserShortcut(event)) event.preventDefault();
  });
  afterPage("contextmenu", (event) => {
    event.preventDefault();
    onContextMenu?.(event);
  });
  // The mouse's back and forward buttons would walk the history that all views of a window share.
  afterPage("mouseup", (event) => {
    if (event.button > 2) event.preventDefault();
  });
  afterPage("dragover", (event) => {
    const isFileInput = event.target instanceof HTMLInputElement && event.target.type === "file";
    if (isFileInput || !event.dataTransfer?.types.includes("Files")) return;
    event.dataTransfer.dropEffect = "none";
    event.preventDefault();
  });
}
