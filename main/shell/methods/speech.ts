/**
 * Handles dictation, if the installation contains a package for it. The recognised text is sent to the main window's
 * page.
 */
import { type DesktopHandlers, ok } from "../../../shared/desktop/index.ts";
import type { ShellServices } from "../services.ts";
import type { TranscriptionOptions } from "../speech.ts";
import { command } from "./command.ts";

export function speechHandlers({
  host: { mainWindow },
  speech,
}: Pick<ShellServices, "host" | "speech">): DesktopHandlers<"speech"> {
  return {
    "speech.getCapabilities": () => ok(speech.getSpeechCapabilities()),
    "speech.start"({ sessionId, language }) {
      const options: TranscriptionOptions = {
        sessionId,
        language,
        onText: (text) => mainWindow.send({ type: "speech-text", sessionId, text: String(text) }),
        onEnd: (failure) =>
          mainWindow.send({ type: "speech-ended", sessionId, ...(failure && { failure: String(failure) }) }),
      };
      return ok(speech.startNativeTranscription(options));
    },
    "speech.stop": command(({ sessionId }) => speech.stopNativeTranscription(sessionId)),
  };
}
