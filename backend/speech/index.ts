/** Reads replies aloud. */
export { SPEECH_ROUTES } from "./routes.ts";
export { findVoiceProgram } from "./system-voices.ts";
