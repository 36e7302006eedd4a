/**
 * Gives the focus to the editor of a file that the person has just opened, since they want to work in it. Until the
 * editor is there, the composer has the focus: it takes it when the conversation comes on screen, and again when the
 * previous file's editor goes.
 */
let stopWaiting: (() => void) | undefined;

/**
 * The next editor that comes on screen gets the focus, unless the person presses a key or clicks in the page before.
 */
export function awaitAskedFile(): void {
  stopWaiting?.();
  const listening = new AbortController();
  stopWaiting = () => {
    stopWaiting = undefined;
    listening.abort();
  };
  for (const act of ["keydown", "pointerdown"])
    window.addEventListener(act, stopWaiting, { capture: true, signal: listening.signal });
}

export function takeAskedFile(): boolean {
  const isAwaited = stopWaiting !== undefined;
  stopWaiting?.();
  return isAwaited;
}
