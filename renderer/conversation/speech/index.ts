/** Replies that are read aloud, and messages that are dictated. */
export { stopDictation } from "./dictation.ts";
export { DictationButton } from "./dictation-button.tsx";
export { ReadAloudButton, VoiceModeButton } from "./speech-buttons.tsx";
export { VoiceBar } from "./voice-bar.tsx";
