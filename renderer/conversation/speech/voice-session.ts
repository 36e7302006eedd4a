/** Whether replies are read aloud, and where. There is one voice in the page. */
import { create } from "zustand";

interface VoiceSession {
  readonly voiceMode: boolean;
  /** Of the latest session. What was begun for an earlier one is not to be heard any more. */
  readonly sessionId: string;
  /** The thread whose replies are heard. */
  readonly boundThreadId?: string | undefined;
  /** It was begun for one reply, and ends with it. Otherwise what comes is heard too. */
  readonly isForOneReply: boolean;
  readonly playbackState: "playing" | "idle";
  readonly isPaused: boolean;
  /** The message that is being read. */
  readonly spokenId?: string | undefined;
}

export const useVoiceSession = create<VoiceSession>(() => ({
  voiceMode: false,
  sessionId: "",
  isForOneReply: false,
  playbackState: "idle",
  isPaused: false,
}));

/** Messages and sounds in them, by their ids. */
const played = new Set<string>();
const liveStreamed = new Set<string>();

export const markPlayed = (id: string) => void played.add(id);
export const hasPlayed = (id: string) => played.has(id);
export const markLiveStreamed = (invocationId: string) => void liveStreamed.add(invocationId);
export const isLiveStreamedInvocation = (invocationId: string) => liveStreamed.has(invocationId);

export function setPlaybackState(playbackState: VoiceSession["playbackState"]): void {
  useVoiceSession.setState({ playbackState, isPaused: false });
}

/** Answers its id. */
export function beginVoiceSession(threadId: string, { isForOneReply = false } = {}): string {
  const sessionId = crypto.randomUUID();
  useVoiceSession.setState({ voiceMode: true, sessionId, boundThreadId: threadId, isForOneReply });
  return sessionId;
}

export function isVoiceSession(sessionId: string): boolean {
  const { voiceMode, sessionId: current } = useVoiceSession.getState();
  return voiceMode && current === sessionId;
}
