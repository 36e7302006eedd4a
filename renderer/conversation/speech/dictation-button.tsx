import { useEffect } from "react";
import { IconButton, keepFocus } from "../../ui-kit/index.ts";
import { startDictation, stopDictation, useDictation } from "./dictation.ts";
import { ListeningHint } from "./listening-hint.tsx";
import styles from "./speech.module.css";
import { t } from "./texts.ts";

interface DictationButtonProps {
  readonly draftId: string;
  /** Given what was said, a stretch at a time. */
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
