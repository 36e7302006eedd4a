/** Makes a request of the draft, which runs at once or waits as an item of the queue. */
import { groupBy } from "../../../../shared/index.ts";
import { editor } from "../../editor/index.ts";
import { isSelected, scopedNodes, slideIndexOf } from "../scope.ts";
import { type AiRequest, type QueueItem, removeSent, useAi } from "../store.ts";
import { loadChat } from "./chat.ts";
import { runRequests } from "./runner.ts";
import { partMeant, selectionIn } from "./selection.ts";

export async function sendDraft(): Promise<void> {
  const state = editor.getState();
  const selection = selectionIn(state);
  const { limit } = useAi.getState();
  const scope = limit && isSelected(limit, state) ? limit : undefined;
  await loadChat();
  const { draft, attachments, busy } = useAi.getState();
  if (busy || !draft.trim()) return;
  if (await runRequests([{ instruction: draft.trim(), attachments, selection, scope }]))
    removeSent({ draft, attachments });
}

/** Adds the draft to the queue. It will be limited to what is selected now. */
export function queueDraft(): void {
  const { elements: scope, ...selection } = selectionIn(editor.getState());
  if (!scope) return;
  const part = partMeant(selection);
  useAi.setState(({ draft, queue }) => ({
    draft: "",
    queue: [...queue, { key: crypto.randomUUID(), instruction: draft.trim(), scope, part }],
  }));
}

export function removeFromQueue(item: QueueItem): void {
  useAi.setState(({ queue }) => ({ queue: queue.filter((other) => other !== item) }));
}

/** Runs the queue, with one request for each slide. */
export async function runQueue(): Promise<void> {
  await loadChat();
  const bySlide = groupBy(useAi.getState().queue, ({ scope }) => scope.slideId);
  await runRequests([...bySlide.values()].flatMap(requestFor));
}

function requestFor(items: readonly QueueItem[]): AiRequest[] {
  const [first] = items;
  if (!first) return [];
  const { slides } = editor.getState();
  const slide = slides[slideIndexOf(first.scope, slides)];
  const lines = items.flatMap(({ instruction, scope, part }) => {
    const ids = scopedNodes(scope, slide).map((node) => node.sourceId);
    return ids.length > 0 ? `For ${ids.join(", ")}${part && ` (${part})`}: ${instruction}` : [];
  });
  const scope = { ...first.scope, targets: items.flatMap((item) => item.scope.targets) };
  return [
    { instruction: lines.join("\n"), displayText: items.map((item) => item.instruction).join("\n"), scope, items },
  ];
}
