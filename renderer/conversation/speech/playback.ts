/** Plays sounds one after the other, on the page's single player. Whatever is started ends what was playing before. */
import type { SpeechRequest } from "../../../shared/conversation/index.ts";
import { deferred } from "../../../shared/index.ts";
import { apiFetch } from "../backend-access/index.ts";
import { streamTextToSpeech } from "./speech-stream.ts";
import { isVoiceSession, markPlayed, setPlaybackState, useVoiceSession } from "./voice-session.ts";

interface Playing {
  readonly id: string;
  readonly sessionId: string;
  readonly request: AbortController;
  readonly audio: HTMLAudioElement;
  /** Object URLs, which must be released at the end. */
  readonly addresses: string[];
  readonly waiting: string[];
  /** True while nothing is playing, so that the next sound starts as soon as it arrives. */
  isWaiting: boolean;
  hasAll: boolean;
  readonly end: () => void;
  readonly ended: Promise<void>;
}

let playing: Playing | undefined;

function begin(id: string, sessionId: string): Playing {
  stopPlayback();
  const { promise: ended, resolve: end } = deferred();
  const audio = new Audio();
  const one: Playing = {
    id,
    sessionId,
    audio,
    ended,
    end,
    request: new AbortController(),
    addresses: [],
    waiting: [],
    isWaiting: true,
    hasAll: false,
  };
  audio.onended = () => playNext(one);
  audio.onerror = () => finish(one);
  audio.onplaying = () => markPlayed(id);
  playing = one;
  setPlaybackState("playing");
  useVoiceSession.setState({ spokenId: id });
  return one;
}

function finish(one: Playing): void {
  one.request.abort();
  one.audio.onended = null;
  one.audio.onerror = null;
  one.audio.pause();
  one.audio.removeAttribute("src");
  one.addresses.forEach(URL.revokeObjectURL);
  if (playing === one) {
    playing = undefined;
    setPlaybackState("idle");
    useVoiceSession.setState({ spokenId: undefined });
  }
  one.end();
}

export function stopPlayback(): void {
  if (playing) finish(playing);
}

function playNext(one: Playing): void {
  const address = one.waiting.shift();
  one.isWaiting = address === undefined;
  if (address === undefined) {
    if (one.hasAll) finish(one);
    return;
  }
  one.audio.src = address;
  one.audio.play().catch(() => one.request.signal.aborted || finish(one));
}

function add(one: Playing, address: string): void {
  one.waiting.push(address);
  if (one.isWaiting && !useVoiceSession.getState().isPaused) playNext(one);
}

function localAddress(one: Playing, sound: Blob): string {
  const address = URL.createObjectURL(sound);
  one.addresses.push(address);
  return address;
}

const isStale = ({ request, sessionId }: Playing) => request.signal.aborted || !isVoiceSession(sessionId);

/** Resolves when everything was played, or something else was started. Throws when the sounds can't be loaded. */
async function play(one: Playing, fetchAll: () => Promise<void>): Promise<void> {
  try {
    await fetchAll();
    if (isStale(one)) return finish(one);
    one.hasAll = true;
    if (one.isWaiting && one.waiting.length === 0) finish(one);
    await one.ended;
  } catch (error) {
    const wasWanted = !isStale(one);
    finish(one);
    if (wasWanted) throw error;
  }
}

export interface Speech {
  /** The id of the message. */
  readonly id: string;
  readonly agentId?: string | undefined;
  /** The message's text in pieces, as they are written. */
  readonly pieces: (signal: AbortSignal) => Iterable<string> | AsyncIterable<string>;
}

export function speak({ id, agentId, pieces }: Speech, sessionId: string): Promise<void> {
  const one = begin(id, sessionId);
  const { signal } = one.request;
  return play(one, async () => {
    for await (const text of pieces(signal)) {
      const request: SpeechRequest = { text, ...(agentId && { agentId }) };
      for await (const event of streamTextToSpeech(request, signal)) {
        if (isStale(one)) return;
        if (event.type === "chunk" && event.audioBase64) add(one, localAddress(one, soundOf(event)));
      }
      if (isStale(one)) return;
    }
  });
}

function soundOf({ audioBase64, format }: { readonly audioBase64: string; readonly format: string }): Blob {
  const bytes = Uint8Array.from(atob(audioBase64), (char) => char.charCodeAt(0));
  return new Blob([bytes], { type: format === "mp3" ? "audio/mpeg" : "audio/wav" });
}

/** Plays a sound from an agent's message. If it can't be loaded, nothing happens. */
export async function playAudioBlock(block: { readonly id: string; readonly url: string }, sessionId: string) {
  const one = begin(block.id, sessionId);
  await play(one, async () => {
    if (!block.url.startsWith("/api/")) return add(one, block.url);
    const response = await apiFetch(block.url, { signal: one.request.signal });
    if (response.ok) add(one, localAddress(one, await response.blob()));
  }).catch(() => {});
}

export function pauseSpeech(): void {
  if (!playing) return;
  useVoiceSession.setState({ isPaused: true });
  playing.audio.pause();
}

export function resumeSpeech(): void {
  const one = playing;
  if (!one) return;
  useVoiceSession.setState({ isPaused: false });
  if (one.isWaiting) playNext(one);
  else one.audio.play().catch(() => finish(one));
}
