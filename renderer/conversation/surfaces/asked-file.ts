/**
 * Someone who opens a file means to go on in it. But until its editor is there, the conversation's text field has the keys:
 * it takes them as the conversation comes up, and gets them back when the editor of the file before goes.
 */
let stopWaiting: (() => void) | undefined;

/** The editor that comes up next gets the keys, unless the person does something else in the page before. */
export function awaitAskedFile(): void {
  stopWaiting?.();
  const acts = new AbortController();
  stopWaiting = () => {
    stopWaiting = undefined;
    acts.abort();
  };
  for (const act of ["keydown", "pointerdown"])
    window.addEventListener(act, stopWaiting, { capture: true, signal: acts.signal });
}

export function takeAskedFile(): boolean {
  const isAwaited = stopWaiting !== undefined;
  stopWaiting?.();
  return isAwaited;
}
