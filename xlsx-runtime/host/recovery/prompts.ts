/** Questions of the engine that are shown in a view. */
import { randomUUID } from "node:crypto";
import type { DesktopPage, MessageHub, Sender, Unsubscribe } from "@quorvel/desktop";
import { type RecoveryPrompt, recoveryPromptReplySchema, WORKBOOK_CHANNELS } from "../../../shared/workbook/index.ts";
import type { SheetsView } from "../state/view.ts";

/** True for the restore button, false for the discard button, and null if the person chose neither. */
type Answer = boolean | null;

/**
 * The interval for repeating a question, since a page that is still loading can't receive it. The page shows it only
 * once.
 */
const ASK_AGAIN_MS = 1000;

interface OpenPrompt {
  readonly page: DesktopPage;
  readonly settle: (answer: Answer) => void;
}

const openPrompts = new Map<string, OpenPrompt>();

export function askInView(
  { page, firstOpening }: SheetsView,
  prompt: Omit<RecoveryPrompt, "promptId">,
): Promise<Answer> {
  const promptId = randomUUID();
  firstOpening.resolve();
  return new Promise((resolve) => {
    const send = () => page.send(WORKBOOK_CHANNELS.recoveryPrompt, { ...prompt, promptId });
    const repeat = setInterval(send, ASK_AGAIN_MS);
    const subscriptions: Unsubscribe[] = [() => clearInterval(repeat)];
    const settle = (answer: Answer) => {
      openPrompts.delete(promptId);
      for (const unsubscribe of subscriptions) unsubscribe();
      resolve(answer);
    };
    // The view that showed the question no longer exists.
    for (const event of ["destroyed", "renderer-gone", "navigated"] as const)
      subscriptions.push(page.on(event, () => settle(null)));
    openPrompts.set(promptId, { page, settle });
    send();
  });
}

export function listenForPromptReplies(messages: MessageHub<DesktopPage>): Unsubscribe {
  return messages.on(WORKBOOK_CHANNELS.replyRecoveryPrompt, ({ page }: Sender<DesktopPage>, reply) => {
    const { data } = recoveryPromptReplySchema.safeParse(reply);
    const prompt = data && openPrompts.get(data.promptId);
    if (prompt?.page === page) prompt.settle(data?.restore ?? null);
  });
}
