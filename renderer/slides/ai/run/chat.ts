/** The stored conversation of the open document. */
import { confirm, defineMessages } from "../../../ui-kit/index.ts";
import { editor, projects, reportFailure } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import { restartWith } from "./runner.ts";

const t = defineMessages({
  title: ["开始新对话？", "Begin a new chat?"],
  message: [
    "现在的对话会离开面板，其中的修改不能再一键撤回，但仍可使用“撤销”。",
    "This chat leaves the panel. Its changes can no longer be taken back at once, but Undo still works.",
  ],
  confirm: ["新对话", "New chat"],
});

let loaded: { readonly documentKey: number; readonly done: Promise<void> } | undefined;

/**
 * Reads the stored conversation, once for each document. Requests wait for it, so that the model knows what was said
 * before.
 */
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
  const canTakeBack = useAi.getState().messages.some(({ checkpoint }) => checkpoint);
  if (canTakeBack && !(await confirm({ title: t.title(), message: t.message(), confirmLabel: t.confirm() }))) return;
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
