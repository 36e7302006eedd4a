/**
 * Asks the host for a show, which gives its window the full screen. The page doesn't ask the browser for it, since that
 * would then keep Escape for itself.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { AsyncMutex, errorMessage } from "../../../shared/index.ts";
import { runtime } from "../editor/index.ts";
import { t } from "./texts.ts";

export type PresentationMode = "show" | "presenter";

const WAITING = { ready: false, hasAudience: false, error: "" };

/** Runs starts and ends in turn, so that an end never overtakes its start. */
const tasks = new AsyncMutex();

export function usePresentationSession(mode: PresentationMode, onStop: () => void) {
  const [state, setState] = useState(WAITING);
  const stop = useEffectEvent(onStop);
  useEffect(() => {
    const id = crypto.randomUUID();
    let isAlive = true;
    let isStarted = false;
    setState(WAITING);
    const unsubscribe = runtime.onPresentationStop((stopped) => stopped === id && stop());
    const start = async () => {
      if (!isAlive) return;
      isStarted = true;
      const { audience } = await runtime.startPresentation(id, mode);
      if (isAlive) setState({ ready: true, hasAudience: audience, error: "" });
    };
    const end = async () => {
      if (isStarted) await runtime.endPresentation(id);
    };
    tasks
      .run(start)
      .catch((error) => isAlive && setState({ ...WAITING, error: errorMessage(error) || t.cannotStart() }));
    return () => {
      isAlive = false;
      unsubscribe();
      tasks.run(end).catch((error) => console.error("[pptx-presentation] cleanup failed", error));
    };
  }, [mode]);
  return state;
}
