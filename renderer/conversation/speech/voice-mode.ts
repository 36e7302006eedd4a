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

/**
 * Reads a message aloud. Resolves when it has ended or something else was started, and throws when the text can't be
 * spoken.
 */
async function playMessageSpeech({ id, agentId, text }: SpokenMessage, sessionId: string): Promise<void> {
  const words = spokenSentences(text, true).join("");
  if (!words) throw new Error(t.nothingToRead());
  await speak({ id, agentId, pieces: () => [words] }, sessionId);
}

/** Reads one reply aloud because the person has asked for it. In voice mode, that mode continues afterwards. */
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
