/** Transcribes speech with a native package that not every installation contains. Nothing here throws. */
import { createRequire } from "node:module";
import { errorMessage, runUnobserved } from "../../shared/index.ts";
import { appendLog, type LogLevel } from "../base/index.ts";

const SPEECH_PACKAGE = "@quorvel/desktop-speech";

interface SpeechCapabilities {
  /** Whether transcription can be started. */
  readonly supported: boolean;
  /** Whether the package is loaded. */
  readonly nativeEngine: boolean;
}

/** The options for a page's dictation. */
export interface TranscriptionOptions {
  readonly sessionId: string;
  /** A language tag. */
  readonly language: string;
  /** Called with each part of the text once it is final. */
  readonly onText: (text: string) => void;
  /** Called once at the end. If the transcription has failed, `failure` is the reason, written for the person. */
  readonly onEnd: (failure?: string) => void;
}

interface SpeechPackage {
  readonly startTranscription?: (options: unknown) => unknown;
  readonly stopTranscription?: (sessionId: string) => unknown;
}

export class NativeSpeech {
  readonly #load: () => SpeechPackage;
  /** The loaded package. Null if it couldn't be loaded. */
  #loaded: SpeechPackage | null | undefined;

  constructor(load: () => SpeechPackage = () => createRequire(import.meta.url)(SPEECH_PACKAGE)) {
    this.#load = load;
  }

  getSpeechCapabilities(): SpeechCapabilities {
    const engine = this.#package();
    return { supported: typeof engine?.startTranscription === "function", nativeEngine: engine !== null };
  }

  startNativeTranscription(options: unknown): SpeechCapabilities {
    const capabilities = this.getSpeechCapabilities();
    if (!capabilities.supported) return capabilities;
    const supported = call("startTranscription", "ERROR", () => this.#package()?.startTranscription?.(options));
    return { supported, nativeEngine: true };
  }

  stopNativeTranscription(sessionId: string): void {
    call("stopTranscription", "WARN", () => this.#package()?.stopTranscription?.(sessionId));
  }

  #package(): SpeechPackage | null {
    if (this.#loaded !== undefined) return this.#loaded;
    try {
      this.#loaded = this.#load();
    } catch (error) {
      appendLog(`[speech] native module unavailable: ${errorMessage(error)}`, "WARN", "speech");
      this.#loaded = null;
    }
    return this.#loaded;
  }
}

function call(name: string, level: LogLevel, operation: () => unknown): boolean {
  try {
    const outcome = operation();
    runUnobserved(() => outcome);
    return true;
  } catch (error) {
    appendLog(`[speech] ${name} failed: ${errorMessage(error)}`, level, "speech");
    return false;
  }
}
