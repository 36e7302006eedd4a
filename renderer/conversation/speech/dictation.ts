/** Turns speech into text for a draft. The desktop recognises it, on systems that have an engine for that. */
import { useEffect } from "react";
import { create } from "zustand";
import { ended, errorMessage } from "../../../shared/index.ts";
import { currentLanguage, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, isDesktopApp, subscribeDesktopMessages } from "../desktop/index.ts";
import { openMicrophonePrivacySettings, publishVoiceLevel, requestMicrophonePermission } from "./microphone.ts";
import { t } from "./texts.ts";

interface Dictation {
  /** Undefined until the desktop has been asked. */
  readonly isSupported?: boolean;
  /** The draft for which the microphone is on, or about to be switched on. */
  readonly draftId?: string | undefined;
  readonly isListening: boolean;
}

const useDictationState = create<Dictation>(() => ({ isListening: false }));

interface Session {
  readonly id: string;
  readonly draftId: string;
  /** The functions to call at the session's end. */
  readonly stops: (() => void)[];
}

/** The current session. There is only one at a time. */
let current: Session | undefined;

export function useDictation(): Dictation {
  useEffect(() => {
    if (!isDesktopApp() || useDictationState.getState().isSupported !== undefined) return;
    invokeDesktopChannel("speech.getCapabilities").then(
      ({ supported }) => useDictationState.setState({ isSupported: supported }),
      () => useDictationState.setState({ isSupported: false }),
    );
  }, []);
  return useDictationState();
}

function stop(): void {
  const stops = current?.stops ?? [];
  current = undefined;
  useDictationState.setState({ draftId: undefined, isListening: false });
  for (const stopOne of stops) stopOne();
}

/** Ends the dictation for this draft. One for another draft continues. */
export function stopDictation(draftId: string): void {
  if (current?.draftId === draftId) stop();
}

export async function startDictation(draftId: string, onText: (text: string) => void): Promise<void> {
  stop();
  const session: Session = { id: crypto.randomUUID(), draftId, stops: [] };
  current = session;
  useDictationState.setState({ draftId });
  const permission = await requestMicrophonePermission();
  if (current !== session) return;
  if (permission !== "granted") {
    stop();
    return permission === "denied" ? askForPermission() : void toast(t.noMicrophone(), { tone: "error" });
  }
  try {
    await listen(session, onText);
  } catch (error) {
    if (current !== session) return;
    stop();
    toast(errorMessage(error), { title: t.dictationFailed(), tone: "error" });
  }
}

function askForPermission(): void {
  const run = async () => {
    if (!(await openMicrophonePrivacySettings())) toast(t.openSettingsYourself(), { tone: "warning" });
  };
  toast(t.microphoneDenied(), { tone: "warning", action: { label: t.openSettings(), run } });
}

async function listen(session: Session, onText: (text: string) => void): Promise<void> {
  const { id: sessionId, stops } = session;
  stops.push(
    subscribeDesktopMessages("speech-text", (heard) => heard.sessionId === sessionId && onText(heard.text)),
    subscribeDesktopMessages("speech-ended", (end) => {
      if (end.sessionId !== sessionId) return;
      stop();
      if (end.failure) toast(end.failure, { title: t.dictationFailed(), tone: "error" });
    }),
    () => void ended(invokeDesktopChannel("speech.stop", { sessionId })),
  );
  const language = currentLanguage() === "zh" ? "zh-CN" : "en-US";
  const { supported } = await invokeDesktopChannel("speech.start", { sessionId, language });
  if (!supported) throw new Error(t.engineFailed());
  const stopLevel = await publishVoiceLevel();
  if (current !== session) return stopLevel();
  stops.push(stopLevel);
  useDictationState.setState({ isListening: true });
}
