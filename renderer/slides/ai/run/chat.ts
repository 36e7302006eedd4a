/** The stored conversation of the open document. */
import { editor, projects, reportFailure } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import { restartWith } from "./runner.ts";

let loaded: { readonly documentKey: number; readonly done: Promise<void> } | undefined;

/** Reads it once for each document. Requests wait for this, so that the model knows what was said before. */
export function loadChat(): Promise<void> {
  const { documentKey } = editor.getState();
  if (loaded?.documentKey !== documentKey) loaded = { documentKey, done: read(documentKey).catch(reportFailure) };
  return loaded.done;
}

async function read(documentKey: number): Promise<void> {
  const chat = await projects.resolveChat();
  const messages = await projects.loadChat({ chatId: chat.chatId });
  if (documentKey !== editor.getState().documentKey) return;
  restartWith(messages);
  useAi.setState({ chat });
}

export async function startNewChat(): Promise<void> {
  await loadChat();
  const chat = await projects.resolveChat({ newChat: true });
  restartWith([]);
  useAi.setState({ chat });
}

editor.subscribe(({ documentKey }, previous) => {
  if (documentKey === previous.documentKey) return;
  restartWith([]);
  useAi.setState({ chat: null, queue: [], attachments: [] });
  void loadChat();
});
