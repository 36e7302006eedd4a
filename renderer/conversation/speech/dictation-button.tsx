import { useEffect, useState } from "react";
import { isRecord } from "../../../shared/index.ts";
import { IconButton, keepFocus } from "../../ui-kit/index.ts";
import { startDictation, stopDictation, useDictation } from "./dictation.ts";
import { VOICE_LEVEL_EVENT } from "./microphone.ts";
import styles from "./speech.module.css";
import { t } from "./texts.ts";

/** Above this level, somebody is speaking. A quiet room is well below it, and a voice at the desk well above. */
const SPEECH_LEVEL = 0.02;
const SILENCE_MS = 1200;

interface DictationButtonProps {
  readonly draftId: string;
  /** Is called with each recognised piece of speech. */
  readonly onText: (text: string) => void;
}

export function DictationButton({ draftId, onText }: DictationButtonProps) {
  const { isSupported, isListening, draftId: dictatedId } = useDictation();
  const isOn = dictatedId === draftId;
  useEffect(() => () => stopDictation(draftId), [draftId]);
  if (!isSupported) return null;
  return (
    <span className={styles.dictation}>
      {isOn && isListening && <ListeningHint />}
      <IconButton
        icon="microphone"
        label={isOn ? t.stopDictation() : t.dictate()}
        aria-pressed={isOn}
        onMouseDown={keepFocus}
        onClick={() => (isOn ? stopDictation(draftId) : startDictation(draftId, onText))}
      />
    </span>
  );
}

function levelOf(event: Event): number {
  const detail: unknown = event instanceof CustomEvent ? event.detail : undefined;
  return isRecord(detail) && typeof detail.level === "number" ? detail.level : 0;
}

/** Shows whether the microphone picks up the person's voice. */
function ListeningHint({ testId = "voice-listening-hint" }: { readonly testId?: string }) {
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
