import { useEffect } from "react";
import { Icon, IconButton } from "../../ui-kit/index.ts";
import { pauseSpeech, resumeSpeech, stopPlayback } from "./playback.ts";
import styles from "./speech.module.css";
import { t } from "./texts.ts";
import { useVoiceAutoplay } from "./voice-autoplay.ts";
import { switchVoiceMode } from "./voice-mode.ts";
import { useVoiceSession } from "./voice-session.ts";

interface VoiceBarProps {
  readonly threadId: string;
}

/** The controls for the voice that reads a thread's replies. The voice stops when the thread leaves the screen. */
export function VoiceBar({ threadId }: VoiceBarProps) {
  const isOurs = useVoiceSession(({ voiceMode, boundThreadId }) => voiceMode && boundThreadId === threadId);
  return isOurs ? <Voice threadId={threadId} /> : null;
}

function Voice({ threadId }: VoiceBarProps) {
  useVoiceAutoplay(threadId);
  useEffect(() => stopPlayback, []);
  const { isForOneReply, playbackState, isPaused } = useVoiceSession();
  const isPlaying = playbackState === "playing";
  return (
    <div className={styles.bar}>
      <Icon name="voice" />
      <span role="status">{isPaused ? t.paused() : isPlaying ? t.reading() : t.waiting()}</span>
      {isPlaying && (
        <IconButton
          icon={isPaused ? "play" : "pause"}
          size="sm"
          label={isPaused ? t.resume() : t.pause()}
          onClick={isPaused ? resumeSpeech : pauseSpeech}
        />
      )}
      {isPlaying && !isForOneReply && <IconButton icon="skip" size="sm" label={t.skip()} onClick={stopPlayback} />}
      <IconButton
        icon="close"
        size="sm"
        label={isForOneReply ? t.stopReading() : t.leave()}
        onClick={() => switchVoiceMode(threadId, false)}
      />
    </div>
  );
}
