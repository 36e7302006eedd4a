import { useEffect, useState } from "react";
import { isRecord } from "../../../shared/index.ts";
import { VOICE_LEVEL_EVENT } from "./microphone.ts";
import styles from "./speech.module.css";
import { t } from "./texts.ts";

/** A quiet room lies well below it, and a voice at the desk well above. */
const SPEECH_LEVEL = 0.02;
const SILENCE_MS = 1200;

function levelOf(event: Event): number {
  const detail: unknown = event instanceof CustomEvent ? event.detail : undefined;
  return isRecord(detail) && typeof detail.level === "number" ? detail.level : 0;
}

/** Whether the person is heard. */
export function ListeningHint({ testId = "voice-listening-hint" }: { readonly testId?: string }) {
  const [isHeard, setHeard] = useState(false);
  useEffect(() => {
    let silence: ReturnType<typeof setTimeout> | undefined;
    const follow = (event: Event) => {
      if (levelOf(event) > SPEECH_LEVEL) {
        clearTimeout(silence);
        silence = undefined;
        setHeard(true);
      } else silence ??= setTimeout(() => setHeard(false), SILENCE_MS);
    };
    window.addEventListener(VOICE_LEVEL_EVENT, follow);
    return () => {
      clearTimeout(silence);
      window.removeEventListener(VOICE_LEVEL_EVENT, follow);
    };
  }, []);
  return (
    <span aria-live="polite" data-testid={testId} className={styles.hint}>
      {isHeard ? t.heard() : t.speakUp()}
    </span>
  );
}
