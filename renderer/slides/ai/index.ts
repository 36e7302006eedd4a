/** The editor's own AI: a chat beside the stage, whose model edits the deck through tools. */
import { later } from "../../ui-kit/index.ts";

export { draftForAssistant } from "./draft.ts";
export { AiButton } from "./panel/ai-button.tsx";

export const AiPanel = later(async () => (await import("./panel/ai-panel.tsx")).AiPanel);
