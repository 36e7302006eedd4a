/** The editor's own AI: a chat beside the stage, whose model edits the deck through tools. */
import { lazy } from "react";

export { draftForAssistant } from "./draft.ts";
export { AiButton } from "./panel/ai-button.tsx";

export const AiPanel = lazy(async () => ({ default: (await import("./panel/ai-panel.tsx")).AiPanel }));
