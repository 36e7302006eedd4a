import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { IconButton } from "../../ui-kit/index.ts";
import { useOffers } from "../backend-access/index.ts";
import { stopPlayback } from "./playback.ts";
import { t } from "./texts.ts";
import { readAloud, switchVoiceMode } from "./voice-mode.ts";
import { useVoiceSession } from "./voice-session.ts";

interface ReadAloudButtonProps {
  readonly threadId: string;
  readonly message: ChatMessage;
  /** The text of the message that is read aloud. */
  readonly text: string;
}

export function ReadAloudButton({ threadId, message: { id, agentId }, text }: ReadAloudButtonProps) {
  const isOffered = useOffers("speech");
  const isRead = useVoiceSession(({ spokenId }) => spokenId === id);
  if (!isOffered) return null;
  return (
    <IconButton
      icon={isRead ? "stop" : "speaker"}
      size="sm"
      label={isRead ? t.stopReading() : t.readAloud()}
      onClick={() => (isRead ? stopPlayback() : readAloud(threadId, { id, agentId, text }))}
    />
  );
}

export function VoiceModeButton({ threadId }: { readonly threadId: string }) {
  const isOffered = useOffers("speech");
  const isOn = useVoiceSession(
    ({ voiceMode, boundThreadId, isForOneReply }) => voiceMode && boundThreadId === threadId && !isForOneReply,
  );
  if (!isOffered) return null;
  return (
    <IconButton
      icon="voice"
      label={t.voiceMode()}
      aria-pressed={isOn}
      onClick={() => switchVoiceMode(threadId, !isOn)}
    />
  );
}
