/** Tells the desktop pet what goes on, for as long as there is one, and carries out what the person does there. */
import type { DesktopMethod, DesktopPayload, DesktopPetInteractionAction } from "../../../shared/desktop/index.ts";
import { ended } from "../../../shared/index.ts";
import { stopAll } from "../base/index.ts";
import { getThreadState, onThreadStatesShown } from "../chat/index.ts";
import { invokeDesktopChannel, isDesktopApp, subscribeDesktopMessages } from "../desktop/index.ts";
import { reportAskUserInteraction, submitInteractionAction, useInteractions } from "../interactions/index.ts";
import { openFileWithThread } from "../previews/index.ts";
import { useThreadList } from "../threads/index.ts";
import { createFileSizes } from "./file-sizes.ts";
import { createPetInteractionChoice, petInteraction } from "./interactions.ts";
import { lastSentAt, latestTaskProgress, petTaskSummaries } from "./summaries.ts";

/** A reply that streams changes many times a second. */
const QUIET_MS = 250;

type Feed = Extract<DesktopMethod, `pet.publish${string}` | "pet.resumeTaskPopup">;

interface Feeds {
  /** Everything, also what it has been told before. */
  reset(): void;
  stop(): void;
}

function startFeeds(): Feeds {
  const told = new Map<Feed, string>();
  const choice = createPetInteractionChoice();
  const life = new AbortController();
  const sizeOf = createFileSizes(tellSoon, life.signal);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let leftAt = Date.now();

  function tell<Name extends Feed>(name: Name, payload: DesktopPayload<Name>): void {
    const text = JSON.stringify(payload);
    if (told.get(name) === text) return;
    told.set(name, text);
    // The next change, or the pet's own wish, tells it again.
    void ended(invokeDesktopChannel<Feed>(name, payload));
  }
  function tellAll(): void {
    clearTimeout(timer);
    timer = undefined;
    const threads = [...useThreadList.getState().threads.values()];
    const request = choice.choose(useInteractions.getState().pending);
    tell(
      "pet.publishActivity",
      threads.some(({ runStatus }) => runStatus === "running"),
    );
    tell("pet.publishProgress", latestTaskProgress(threads, getThreadState));
    tell("pet.publishTaskPopup", petTaskSummaries(threads, getThreadState, leftAt, sizeOf));
    tell("pet.resumeTaskPopup", lastSentAt(threads, getThreadState));
    tell("pet.publishInteraction", request ? petInteraction(request) : null);
  }
  function tellSoon(): void {
    timer ??= setTimeout(tellAll, QUIET_MS);
  }
  /** At once, before the pet shows what it has. */
  function leave(): void {
    leftAt = Date.now();
    tellAll();
  }

  addEventListener("blur", leave);
  const stop = stopAll([
    () => removeEventListener("blur", leave),
    useThreadList.subscribe(tellSoon),
    onThreadStatesShown(tellSoon),
    useInteractions.subscribe(tellSoon),
    subscribeDesktopMessages("pet-interaction-dismissed", ({ requestId }) => {
      choice.dismiss(requestId);
      tellAll();
    }),
    () => life.abort(),
    () => clearTimeout(timer),
  ]);
  return {
    stop,
    reset() {
      told.clear();
      tellAll();
    },
  };
}

async function carryOut(action: DesktopPetInteractionAction): Promise<void> {
  const { actionId, requestId } = action;
  if (action.type === "interaction-started") {
    void reportAskUserInteraction(requestId);
    return invokeDesktopChannel("pet.publishActionResult", { actionId, status: "success" });
  }
  const result = await submitInteractionAction(action);
  return invokeDesktopChannel("pet.publishActionResult", { actionId, ...result });
}

export function followDesktopPet(): () => void {
  if (!isDesktopApp()) return () => {};
  let feeds: Feeds | undefined;
  let hasHeard = false;
  function setEnabled(isEnabled: boolean): void {
    if (isEnabled) feeds ??= startFeeds();
    else {
      feeds?.stop();
      feeds = undefined;
    }
  }
  function reset(): void {
    setEnabled(true);
    feeds?.reset();
  }
  const stop = stopAll([
    subscribeDesktopMessages("pet-state", ({ enabled }) => {
      hasHeard = true;
      setEnabled(enabled);
    }),
    // Only a pet that is there asks.
    subscribeDesktopMessages("pet-feed-requested", reset),
    subscribeDesktopMessages("pet-file-opened", ({ threadId, path }) => openFileWithThread(threadId, path)),
    subscribeDesktopMessages("pet-interaction-action", ({ action }) => void ended(carryOut(action))),
  ]);
  let isStopped = false;
  const asked = invokeDesktopChannel("pet.getState").then(({ enabled }) => {
    // What was heard meanwhile is newer.
    if (enabled && !hasHeard && !isStopped) reset();
  });
  void ended(asked);
  return () => {
    isStopped = true;
    stop();
    setEnabled(false);
  };
}
