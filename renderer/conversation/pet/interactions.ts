/** Chooses which of the agents' requests the pet shows. It shows one at a time. */
import type { DesktopPetInteractionItem } from "../../../shared/desktop/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { findAgent } from "../agents/index.ts";
import type { Interaction } from "../interactions/index.ts";
import { findThread, threadTitle } from "../threads/index.ts";

const t = defineMessages({
  agent: ["助手", "The agent"],
});

/** Keeps the shown request until it is answered, and then chooses the oldest one. */
export function createPetInteractionChoice() {
  const dismissed = new Set<string>();
  let shown: string | undefined;
  return {
    /** Chooses among the open requests, which are sorted from the oldest to the newest. */
    choose(pending: readonly Interaction[]): Interaction | undefined {
      const open = pending.filter(({ requestId }) => !dismissed.has(requestId));
      const chosen = open.find(({ requestId }) => requestId === shown) ?? open[0];
      shown = chosen?.requestId;
      return chosen;
    },
    /** Hides a request for good, if it is the one that is shown. */
    dismiss(requestId: string): void {
      if (requestId === shown) dismissed.add(requestId);
    },
  };
}

export function petInteraction(request: Interaction): DesktopPetInteractionItem {
  const { requestId, threadId, createdAt } = request;
  const asked = { requestId, threadId, createdAt, agent: findAgent(request.agentId)?.displayName ?? t.agent() };
  const title = threadTitle(findThread(threadId));
  if (request.kind === "authorization") {
    const { kind, action, reason, context } = request;
    return { title, interaction: { kind, ...asked, action, reason, ...(context && { context }) } };
  }
  const { kind, questions, outlineOf, record, receivedAt } = request;
  if (outlineOf || questions.some(({ preview }) => preview)) {
    const [first] = questions;
    return { title, interaction: { kind: "elsewhere", ...asked, question: first?.question || title } };
  }
  return {
    title,
    interaction: {
      kind,
      ...asked,
      questions: questions.map(({ options, multi_select, ...question }) => ({
        ...question,
        options: options.map(({ disabled, ...option }) => ({ ...option, ...(disabled && { disabled }) })),
        ...(multi_select && { multi_select }),
      })),
      // The deadline is converted to this computer's clock, which can differ from the backend's.
      ...(record.timerState === "running" && { skippedAt: receivedAt + record.deadlineAt - record.serverNow }),
    },
  };
}
