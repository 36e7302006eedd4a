/** A show's hold on the host and on the full screen. */
import { useEffect, useEffectEvent, useState } from "react";
import { AsyncMutex, ended, errorMessage } from "../../../shared/index.ts";
import { IS_MAC } from "../../ui-kit/index.ts";
import { runtime } from "../editor/index.ts";
import { t } from "./texts.ts";

export type PresentationMode = "show" | "presenter";

const WAITING = { ready: false, hasAudience: false, error: "" };

/** An end never overtakes its start. */
const tasks = new AsyncMutex();

/** Its end is the end of the show, unless the page has let go of it on purpose. */
let holdsFullScreen = false;

export async function leaveFullScreen(): Promise<void> {
  holdsFullScreen = false;
  if (document.fullscreenElement) await document.exitFullscreen();
}

export function usePresentationSession(mode: PresentationMode, onStop: () => void) {
  const [state, setState] = useState(WAITING);
  const stop = useEffectEvent(onStop);
  useEffect(() => {
    const id = crypto.randomUUID();
    let isAlive = true;
    let isStarted = false;
    setState(WAITING);
    const unsubscribe = runtime.onPresentationStop((stopped) => stopped === id && stop());
    // In full screen the browser keeps Escape for itself, and leaves.
    const onFullScreenChange = () => holdsFullScreen && !document.fullscreenElement && stop();
    document.addEventListener("fullscreenchange", onFullScreenChange);
    const start = async () => {
      if (!isAlive) return;
      isStarted = true;
      const { audience } = await runtime.startPresentation(id, mode);
      if (isAlive && !IS_MAC) await ended(document.documentElement.requestFullscreen());
      holdsFullScreen = document.fullscreenElement !== null;
      if (isAlive) setState({ ready: true, hasAudience: audience, error: "" });
    };
    const end = async () => {
      if (!isStarted) return;
      await ended(leaveFullScreen());
      await runtime.endPresentation(id);
    };
    tasks
      .run(start)
      .catch((error) => isAlive && setState({ ...WAITING, error: errorMessage(error) || t.cannotStart() }));
    return () => {
      isAlive = false;
      unsubscribe();
      document.removeEventListener("fullscreenchange", onFullScreenChange);
      tasks.run(end).catch((error) => console.error("[pptx-presentation] cleanup failed", error));
    };
  }, [mode]);
  return state;
}
