/**
 * Sends the state of the conversations to the desktop pet while it is switched on, and carries out what the person does
 * there.
 */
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

/** Changes are collected for this time, because a streaming reply changes many times per second. */
const QUIET_MS = 250;

type Feed = Extract<DesktopMethod, `pet.publish${string}` | "pet.resumeTaskPopup">;

interface Feeds {
  /** Sends everything again, even what hasn't changed. */
  reset(): void;
  stop(): void;
}

function startFeeds(): Feeds {
  const published = new Map<Feed, string>();
  const choice = createPetInteractionChoice();
  const life = new AbortController();
  const sizeOf = createFileSizes(scheduleUpdate, life.signal);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let leftAt = Date.now();

  function publish<Name extends Feed>(name: Name, payload: DesktopPayload<Name>): void {
    const text = JSON.stringify(payload);
    if (published.get(name) === text) return;
    published.set(name, text);
    // A failure needs no handling: the next change, or a request of the pet, sends this again.
    void ended(invokeDesktopChannel<Feed>(name, payload));
  }
  function publishAll(): void {
    clearTimeout(timer);
    timer = undefined;
    const threads = [...useThreadList.getState().threads.values()];
    const request = choice.choose(useInteractions.getState().pending);
    publish(
      "pet.publishActivity",
      threads.some(({ runStatus }) => runStatus === "running"),
    );
    publish("pet.publishProgress", latestTaskProgress(threads, getThreadState));
    publish("pet.publishTaskPopup", petTaskSummaries(threads, getThreadState, leftAt, sizeOf));
    publish("pet.resumeTaskPopup", lastSentAt(threads, getThreadState));
    publish("pet.publishInteraction", request ? petInteraction(request) : null);
  }
  function scheduleUpdate(): void {
    timer ??= setTimeout(publishAll, QUIET_MS);
  }
  /** Updates the pet at once when the person leaves the window, since the pet then appears. */
  function leave(): void {
    leftAt = Date.now();
    publishAll();
  }

  addEventListener("blur", leave);
  const stop = stopAll([
    () => removeEventListener("blur", leave),
    useThreadList.subscribe(scheduleUpdate),
    onThreadStatesShown(scheduleUpdate),
    useInteractions.subscribe(scheduleUpdate),
    subscribeDesktopMessages("pet-interaction-dismissed", ({ requestId }) => {
      choice.dismiss(requestId);
      publishAll();
    }),
    () => life.abort(),
    () => clearTimeout(timer),
  ]);
  return {
    stop,
    reset() {
      published.clear();
      publishAll();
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
    // Only a pet that is switched on sends this request.
    subscribeDesktopMessages("pet-feed-requested", reset),
    subscribeDesktopMessages("pet-file-opened", ({ threadId, path }) => openFileWithThread(threadId, path)),
    subscribeDesktopMessages("pet-interaction-action", ({ action }) => void ended(carryOut(action))),
  ]);
  let isStopped = false;
  const asked = invokeDesktopChannel("pet.getState").then(({ enabled }) => {
    // A message that has arrived meanwhile is newer than this answer.
    if (enabled && !hasHeard && !isStopped) reset();
  });
  void ended(asked);
  return () => {
    isStopped = true;
    stop();
    setEnabled(false);
  };
}
