/** The permission to use the microphone, and its current level. */
import { errorMessage } from "../../../shared/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";

type MicrophonePermission = "granted" | "denied" | "unavailable";

export const VOICE_LEVEL_EVENT = "quorvel:voice-level";
const LEVEL_EVERY_MS = 100;

export async function requestMicrophonePermission(): Promise<MicrophonePermission> {
  if (!isDesktopApp()) return "unavailable";
  try {
    const { granted, status } = await invokeDesktopChannel("microphone.requestAccess");
    // Where the system can't tell, the microphone is opened, for which the browser asks the person.
    return granted ? "granted" : status === "unknown" ? await tryMicrophone() : "denied";
  } catch (error) {
    console.warn(`The microphone's permission can't be asked for: ${errorMessage(error)}`);
    return "unavailable";
  }
}

async function tryMicrophone(): Promise<MicrophonePermission> {
  try {
    stopTracks(await navigator.mediaDevices.getUserMedia({ audio: true }));
    return "granted";
  } catch (error) {
    return error instanceof DOMException && error.name === "NotAllowedError" ? "denied" : "unavailable";
  }
}

/** Opens the system's privacy settings, and returns whether that has worked. */
export async function openMicrophonePrivacySettings(): Promise<boolean> {
  try {
    await invokeDesktopChannel("microphone.openSettings");
    return true;
  } catch (error) {
    console.warn(`The microphone's settings can't be opened: ${errorMessage(error)}`);
    return false;
  }
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** Reports the microphone's level to the page, from 0 to 1. The returned function ends that. */
export async function publishVoiceLevel(): Promise<() => void> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const audio = new AudioContext();
  const analyser = audio.createAnalyser();
  audio.createMediaStreamSource(stream).connect(analyser);
  const samples = new Float32Array(analyser.fftSize);
  const timer = setInterval(() => {
    analyser.getFloatTimeDomainData(samples);
    const level = Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
    window.dispatchEvent(new CustomEvent(VOICE_LEVEL_EVENT, { detail: { level } }));
  }, LEVEL_EVERY_MS);
  return () => {
    clearInterval(timer);
    stopTracks(stream);
    void audio.close();
  };
}
