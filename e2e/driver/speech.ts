/** Simulates a cloud that reads texts aloud, and an installation with speech recognition. */
import type { SpeechRequest } from "../../shared/conversation/index.ts";
import type { Chat } from "./chat.ts";
import { offerFeatures } from "./cloud.ts";
import type { Home } from "./program.ts";

const RATE = 8000;

/** A WAV file with a quiet hum. */
function hum(seconds: number): Buffer {
  const samples = Buffer.alloc(RATE * seconds, 128);
  for (let at = 0; at < samples.length; at++) samples[at] = 128 + Math.round(4 * Math.sin(at / 6));
  const header = Buffer.alloc(44);
  header.write("RIFF", 0);
  header.writeUInt32LE(36 + samples.length, 4);
  header.write("WAVEfmt ", 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(RATE, 24);
  header.writeUInt32LE(RATE, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write("data", 36);
  header.writeUInt32LE(samples.length, 40);
  return Buffer.concat([header, samples]);
}

/** Simulates reading aloud, and returns the requests. The sound for each text has this length. */
export async function offerSpeech(chat: Chat, seconds: number): Promise<SpeechRequest[]> {
  const said: SpeechRequest[] = [];
  await offerFeatures(chat.window, "speech");
  await chat.window.route("**/api/tts/stream", (route) => {
    said.push(route.request().postDataJSON());
    const chunk = { type: "chunk", audioBase64: hum(seconds).toString("base64"), format: "wav" };
    const body = [chunk, { type: "done" }].map((event) => `data: ${JSON.stringify(event)}\n\n`).join("");
    return route.fulfill({ contentType: "text/event-stream", body });
  });
  await chat.reload();
  return said;
}

/**
 * Returns environment variables with a simulated speech recognition, which reports these texts and continues to listen.
 */
export function addDictation(home: Home, heard: readonly string[]): NodeJS.ProcessEnv {
  home.write(
    "packages/@quorvel/desktop-speech/index.js",
    `exports.startTranscription = ({ onText }) => ${JSON.stringify(heard)}.forEach(onText);
     exports.stopTranscription = () => {};`,
  );
  return { NODE_PATH: home.path("packages") };
}

/** Simulates a microphone with a constant sound. */
export async function plugInMicrophone({ page }: Chat): Promise<void> {
  await page.evaluate(`navigator.mediaDevices.getUserMedia = async () => {
    const audio = new AudioContext();
    const voice = audio.createOscillator();
    const { stream } = voice.connect(audio.createMediaStreamDestination());
    voice.start();
    return stream;
  }`);
}
