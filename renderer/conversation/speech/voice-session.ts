/** Whether replies are read aloud, and in which thread. The page has one voice session at a time. */
import { create } from "zustand";

interface VoiceSession {
  readonly voiceMode: boolean;
  /** The id of the latest session. Sounds that were requested for an earlier one are no longer played. */
  readonly sessionId: string;
  /** The thread whose replies are read aloud. */
  readonly boundThreadId?: string | undefined;
  /** The session was started for a single reply, and ends with it. Otherwise new replies are read aloud, too. */
  readonly isForOneReply: boolean;
  readonly playbackState: "playing" | "idle";
  readonly isPaused: boolean;
  /** The id of the message that is being read aloud. */
  readonly spokenId?: string | undefined;
}

export const useVoiceSession = create<VoiceSession>(() => ({
  voiceMode: false,
  sessionId: "",
  isForOneReply: false,
  playbackState: "idle",
  isPaused: false,
}));

/** The ids of messages and sounds that were played. */
const played = new Set<string>();
const liveStreamed = new Set<string>();

export const markPlayed = (id: string) => void played.add(id);
export const hasPlayed = (id: string) => played.has(id);
export const markLiveStreamed = (invocationId: string) => void liveStreamed.add(invocationId);
export const isLiveStreamedInvocation = (invocationId: string) => liveStreamed.has(invocationId);

export function setPlaybackState(playbackState: VoiceSession["playbackState"]): void {
  useVoiceSession.setState({ playbackState, isPaused: false });
}

/** Starts a session, and returns its id. */
export function beginVoiceSession(threadId: string, { isForOneReply = false } = {}): string {
  const sessionId = crypto.randomUUID();
  useVoiceSession.setState({ voiceMode: true, sessionId, boundThreadId: threadId, isForOneReply });
  return sessionId;
}

export function isVoiceSession(sessionId: string): boolean {
  const { voiceMode, sessionId: current } = useVoiceSession.getState();
  return voiceMode && current === sessionId;
}
