/** What a screen can do with a reply that is being spoken. */
import { type RefObject, useEffect } from "react";

export interface SpeechPlayer {
  pause(): void;
  resume(): void;
  skip(): void;
  interrupt(): void;
  destroy(): void;
}

/** Whoever speaks puts its player into `slot`. It lasts no longer than the voice mode in which it was made. */
export function useSpeechPlaybackControls(slot: RefObject<SpeechPlayer | undefined>, isVoiceMode: boolean) {
  useEffect(() => {
    if (!isVoiceMode) slot.current?.interrupt();
    return () => {
      slot.current?.destroy();
      slot.current = undefined;
    };
  }, [slot, isVoiceMode]);
  return {
    pause: () => slot.current?.pause(),
    resume: () => slot.current?.resume(),
    skip: () => slot.current?.skip(),
  };
}
