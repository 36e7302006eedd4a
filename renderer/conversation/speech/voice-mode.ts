import { reportErrorToast } from "../notices/index.ts";
import { speak, stopPlayback } from "./playback.ts";
import { spokenSentences } from "./spoken-text.ts";
import { t } from "./texts.ts";
import { beginVoiceSession, useVoiceSession } from "./voice-session.ts";

export function switchVoiceMode(threadId: string, isOn: boolean): void {
  stopPlayback();
  if (isOn) beginVoiceSession(threadId);
  else useVoiceSession.setState({ voiceMode: false, boundThreadId: undefined });
}

interface SpokenMessage {
  readonly id: string;
  readonly agentId?: string | undefined;
  readonly text: string;
}

/** Runs until it has been heard, or gives way to something else. Throws when it can't be spoken. */
async function playMessageSpeech({ id, agentId, text }: SpokenMessage, sessionId: string): Promise<void> {
  const words = spokenSentences(text, true).join("");
  if (!words) throw new Error(t.nothingToRead());
  await speak({ id, agentId, pieces: () => [words] }, sessionId);
}

/** One reply that a person wants to hear. In voice mode, that goes on afterwards. */
export async function readAloud(threadId: string, message: SpokenMessage): Promise<void> {
  const { voiceMode, boundThreadId, isForOneReply, sessionId } = useVoiceSession.getState();
  const isLasting = voiceMode && boundThreadId === threadId && !isForOneReply;
  const id = isLasting ? sessionId : beginVoiceSession(threadId, { isForOneReply: true });
  try {
    await playMessageSpeech(message, id);
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.failed() });
  }
  if (!isLasting && useVoiceSession.getState().sessionId === id) switchVoiceMode(threadId, false);
}
