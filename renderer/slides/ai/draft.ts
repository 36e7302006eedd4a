import { editor } from "../editor/index.ts";
import { useAi } from "./store.ts";

/** Opens the chat with an instruction in its box, after what is typed there. Sending it is left to the person. */
export function draftForAssistant(instruction: string): void {
  useAi.setState(({ draft }) => ({
    limit: undefined,
    draft: draft.includes(instruction) ? draft : [draft.trim(), instruction].filter(Boolean).join("\n"),
  }));
  editor.setState({ pane: "ai" });
}
