/** In voice mode, reads new replies aloud automatically. */
import { useEffect, useRef } from "react";
import { type ChatMessage, routePath } from "../../../shared/conversation/index.ts";
import { deferred } from "../../../shared/index.ts";
import { audioBlocksIn, mediaSourceOf } from "../../rich-content/index.ts";
import { getThreadState, onThreadStatesShown, useThreadState } from "../chat/index.ts";
import { useThread } from "../threads/index.ts";
import { webFiles } from "../web-files/index.ts";
import { playAudioBlock, speak } from "./playback.ts";
import { spokenSentences } from "./spoken-text.ts";
import { hasPlayed, isLiveStreamedInvocation, markLiveStreamed, markPlayed, useVoiceSession } from "./voice-session.ts";

interface Sound {
  readonly id: string;
  readonly url: string;
}

/**
 * Finds the next sound in the messages that wasn't played yet. The sounds of a reply that was read aloud while it
 * streamed count as played.
 */
export function findNextUnplayedAudio(messages: readonly ChatMessage[]): Sound | undefined {
  for (const { id, type, content, extra } of messages) {
    if (type !== "assistant") continue;
    // Agents number the blocks of each message from the beginning, so the message's id is added.
    const sounds = audioBlocksIn(content).map((block) => ({ id: `${id} ${block.id}`, url: block.url }));
    const invocationId = extra?.stream?.invocationId;
    if (invocationId && isLiveStreamedInvocation(invocationId)) for (const sound of sounds) markPlayed(sound.id);
    const next = sounds.find((sound) => !hasPlayed(sound.id));
    if (next) return next;
  }
  return undefined;
}

async function* sentencesAsWritten(threadId: string, messageId: string, signal: AbortSignal): AsyncGenerator<string> {
  let said = 0;
  while (!signal.aborted) {
    const message = getThreadState(threadId)?.messages.findLast(({ id }) => id === messageId);
    if (!message) return;
    const sentences = spokenSentences(message.content, !message.isStreaming);
    if (sentences.length > said) {
      yield sentences.slice(said).join("");
      said = sentences.length;
    } else if (message.isStreaming) await nextChange(signal);
    else return;
  }
}

async function nextChange(signal: AbortSignal): Promise<void> {
  const { promise, resolve } = deferred();
  const change = () => resolve();
  const stop = onThreadStatesShown(change);
  signal.addEventListener("abort", change);
  await promise;
  stop();
  signal.removeEventListener("abort", change);
}

async function speakLive(threadId: string, { id, agentId, extra }: ChatMessage, sessionId: string): Promise<void> {
  const invocationId = extra?.stream?.invocationId;
  if (invocationId) markLiveStreamed(invocationId);
  const pieces = (signal: AbortSignal) => sentencesAsWritten(threadId, id, signal);
  // Failures are silent here. The reply's own button reads it aloud too, and says why it can't.
  await speak({ id, agentId, pieces }, sessionId).catch(() => {});
}

/**
 * The session that has played the sounds which were there before it. When the person returns to the thread, they aren't
 * played again.
 */
let begunId: string | undefined;

/** Reads a thread's new replies aloud while the voice session belongs to the thread. */
export function useVoiceAutoplay(threadId: string): void {
  const { sessionId, isForOneReply, playbackState } = useVoiceSession();
  const messages = useThreadState(threadId, (state) => state.messages);
  const projectPath = useThread(threadId)?.projectPath;
  const isIdle = playbackState === "idle";
  const seen = useRef<{ readonly sessionId: string; readonly lastId: string | undefined }>(undefined);

  useEffect(() => {
    const lastId = messages.at(-1)?.id;
    const before = seen.current;
    if (isForOneReply) {
      seen.current = undefined;
      return;
    }
    const playSound = (sound: Sound | undefined) => {
      const fileUrl = (path: string) => routePath("streamFile", { query: { path, projectPath } });
      const url = sound && mediaSourceOf(sound.url, { fileUrl, basePath: projectPath, webFiles });
      if (sound && url) void playAudioBlock({ id: sound.id, url }, sessionId);
    };
    if (before?.sessionId !== sessionId) {
      // A reply that is still streaming counts as new.
      seen.current = { sessionId, lastId: messages.findLast(({ isStreaming }) => !isStreaming)?.id };
      if (begunId !== sessionId) playSound(findNextUnplayedAudio(messages));
      begunId = sessionId;
      return;
    }
    if (!isIdle || lastId === before.lastId) return;
    // Replies are played one after the other: the next one follows when this effect runs again.
    const at = messages.findLastIndex(({ id }) => id === before.lastId);
    // The last message that was handled may have been deleted. Then no message counts as new.
    const fresh = at < 0 && before.lastId ? [] : messages.slice(at + 1);
    const reply = fresh.find(({ type }) => type === "assistant");
    seen.current = { sessionId, lastId: reply?.id ?? lastId };
    const sound = reply && !reply.isStreaming ? findNextUnplayedAudio([reply]) : undefined;
    if (sound) playSound(sound);
    else if (reply) void speakLive(threadId, reply, sessionId);
  }, [threadId, messages, projectPath, isForOneReply, isIdle, sessionId]);
}
