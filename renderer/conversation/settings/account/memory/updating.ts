/** Follows an update of the memory to its end, even when the settings are closed meanwhile. */
import { toast } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { loadMemory, showMemory } from "./memory-store.ts";
import { t } from "./texts.ts";

export const POLL_MS = 3000;
/** How many requests in a row may fail. */
export const MAX_FAILURES = 3;
/** This many polls take ten minutes. */
export const MAX_POLLS = 200;

/** Identifies the latest update that was started. */
let updateToken: symbol | undefined;
/** Ends the polling that is under way. */
let currentPoll: (() => void) | undefined;

/** Polls until the update has ended. Returns a function that stops the polling silently. */
export function pollMemoryUpdate(onDone: () => void): () => void {
  const token = updateToken;
  let isCancelled = false;
  let timer: ReturnType<typeof setTimeout>;
  let polls = 0;
  let failures = 0;
  const cancel = () => {
    isCancelled = true;
    clearTimeout(timer);
  };
  const end = () => {
    cancel();
    if (currentPoll === cancel) currentPoll = undefined;
  };
  function retry() {
    if (token !== undefined && token === updateToken) currentPoll = pollMemoryUpdate(onDone);
  }
  function giveUp() {
    end();
    toast(t.updateUnclear(), { tone: "error", action: { label: t.retry(), run: retry } });
  }
  async function poll() {
    polls++;
    const status = await callBackend("memoryStatus").then(
      (memory) => memory.status,
      () => undefined,
    );
    if (isCancelled) return;
    if (status !== undefined && status !== "updating") {
      end();
      if (status === "failed") reportErrorToast(t.updateFailed());
      else toast(t.updated(), { tone: "success", duration: 3000 });
      onDone();
      return;
    }
    failures = status === undefined ? failures + 1 : 0;
    if (failures >= MAX_FAILURES || polls >= MAX_POLLS) giveUp();
    else timer = setTimeout(poll, POLL_MS);
  }
  timer = setTimeout(poll, POLL_MS);
  return cancel;
}

/** Follows an update that was started here or elsewhere. */
export function followUpdate(): void {
  if (currentPoll) return;
  updateToken ??= Symbol("update");
  currentPoll = pollMemoryUpdate(() => void loadMemory());
}

export async function updateMemory(): Promise<void> {
  try {
    showMemory(await callBackend("updateMemory"));
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.updateFailed() });
    return;
  }
  currentPoll?.();
  currentPoll = undefined;
  updateToken = Symbol("update");
  followUpdate();
}
