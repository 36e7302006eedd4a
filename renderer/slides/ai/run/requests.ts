/** Makes a request of the draft, which runs at once or waits as an item of the queue. */
import { groupBy } from "../../../../shared/index.ts";
import { editor } from "../../editor/index.ts";
import { scopedNodes, slideIndexOf } from "../scope.ts";
import { type AiRequest, type QueueItem, removeSent, type Scope, useAi } from "../store.ts";
import { loadChat } from "./chat.ts";
import { runRequests } from "./runner.ts";

export async function sendDraft(scope: Scope | undefined): Promise<void> {
  await loadChat();
  const { draft, attachments, busy } = useAi.getState();
  if (busy || !draft.trim()) return;
  if (await runRequests([{ instruction: draft.trim(), attachments, scope }])) removeSent({ draft, attachments });
}

export function queueDraft(scope: Scope): void {
  useAi.setState(({ draft, queue }) => ({
    draft: "",
    queue: [...queue, { key: crypto.randomUUID(), instruction: draft.trim(), scope }],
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
  const lines = items.flatMap(({ instruction, scope }) => {
    const ids = scopedNodes(scope, slide).map((node) => node.sourceId);
    return ids.length > 0 ? `For ${ids.join(", ")}: ${instruction}` : [];
  });
  const scope = { ...first.scope, targets: items.flatMap((item) => item.scope.targets) };
  return [
    { instruction: lines.join("\n"), displayText: items.map((item) => item.instruction).join("\n"), scope, items },
  ];
}
