/** Runs work on many cells in slices, between which the page can draw and take input. */
import { useSyncExternalStore } from "react";
import { Button, Dialog, ProgressBar, showDialog } from "../../ui-kit/index.ts";
import { windowTexts as t } from "./texts.ts";

/** The length of the first slice. Most work is done by then, without a dialog. Input waits until it ends. */
const FIRST_SLICE_MS = 250;
const SLICE_MS = 80;

/**
 * Work that yields its progress from 0 to 1. If it is cancelled, it returns at that point, and its `finally` blocks
 * run.
 */
export type LongWork<Result> = Generator<number, Result, undefined>;

/** Runs work to its end at once, where the page can't wait for it. */
export function runWithoutPauses<Result>(work: Generator<unknown, Result, undefined>): Result {
  let step = work.next();
  while (!step.done) step = work.next();
  return step.value;
}

/** Waits for the next task of the browser, so that the page can draw and take input. This is faster than a timer. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}

let underWay = 0;
let waiting: (() => void)[] = [];

/** Whether long work is running. Background tasks and drawing have to wait for its end. */
export function isAtLongWork(): boolean {
  return underWay > 0;
}

export async function afterLongWork(): Promise<void> {
  while (underWay > 0) await new Promise<void>((resolve) => waiting.push(resolve));
}

/**
 * Holds back input from now on. The returned function releases it, or drops it if the work before it wasn't done.
 * Undefined if the grid doesn't have the keyboard.
 */
type InputHolder = () => ((isDone: boolean) => unknown) | undefined;

let holdInput: InputHolder = () => undefined;

export function holdInputAtLongWork(holder: InputHolder): () => void {
  holdInput = holder;
  return () => {
    holdInput = () => undefined;
  };
}

/** Holds back input during a wait without a dialog. The returned function releases it. */
export function holdInputForNow(): () => void {
  const release = holdInput();
  return () => void release?.(true);
}

/**
 * Runs long work, with a dialog if it takes longer. Input in the grid waits for its end. Undefined if people have
 * cancelled it. A caller that has already worked before can pass its start time.
 */
export async function doLongWork<Result>(
  title: string,
  work: LongWork<Result>,
  { canCancel = true, startedAt = performance.now() } = {},
): Promise<Result | undefined> {
  let step = work.next();
  const goOn = (until: number): IteratorResult<number, Result> => {
    while (!step.done && performance.now() < until) step = work.next();
    return step;
  };
  const first = goOn(startedAt + FIRST_SLICE_MS);
  if (first.done) return first.value;
  let isCancelled = false;
  function cancel(): void {
    if (isCancelled) return;
    isCancelled = true;
    step = work.return(undefined as Result);
  }
  underWay++;
  const release = holdInput();
  const dialog = showProgress(title, { cancel: canCancel ? cancel : undefined, takesKeys: release === undefined });
  try {
    for (let now = step; ; now = goOn(performance.now() + SLICE_MS)) {
      if (now.done) return isCancelled ? undefined : now.value;
      dialog.tell(now.value);
      await nextTask();
    }
  } finally {
    underWay--;
    dialog.close();
    const woken = waiting;
    waiting = [];
    for (const wake of woken) wake();
    release?.(!isCancelled);
  }
}

interface ProgressProps {
  readonly subscribe: (listener: () => void) => () => void;
  readonly value: () => number;
  readonly label: string;
}

function Progress({ subscribe, value, label }: ProgressProps) {
  return <ProgressBar value={useSyncExternalStore(subscribe, value)} label={label} />;
}

interface ProgressOptions {
  readonly cancel: (() => void) | undefined;
  readonly takesKeys: boolean;
}

function showProgress(title: string, { cancel, takesKeys }: ProgressOptions) {
  let done = 0;
  const listeners = new Set<() => void>();
  function subscribe(listener: () => void) {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  }
  let close = () => {};
  void showDialog((end) => {
    close = () => end();
    return (
      <Dialog
        title={title}
        width={360}
        takesKeys={takesKeys}
        onClose={cancel}
        footer={cancel && <Button onClick={cancel}>{t.cancel()}</Button>}
      >
        <Progress subscribe={subscribe} value={() => done} label={title} />
      </Dialog>
    );
  });
  return {
    close: () => close(),
    tell(value: number) {
      done = value;
      for (const listener of listeners) listener();
    },
  };
}
