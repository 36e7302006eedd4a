import { useMemo } from "react";
import { z } from "zod";
import { agentMentionPattern, mentionedAgent, usualAgent } from "../../../shared/conversation/index.ts";
import { isTeam, useAgents } from "../agents/index.ts";
import { navigateTo, PATHS, storedState } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { changeThread, useThread } from "../threads/index.ts";
import { normalizeMentions } from "./clean-ups.ts";
import { mentionOf } from "./menus/agent-options.ts";

/** The agent that the person has chosen for each draft. Like the draft, it survives a reload of the page. */
const useChosen = storedState(
  "quorvel-chosen-agents",
  z.record(z.string(), z.string().optional()),
  {},
  "sessionStorage",
);

/**
 * Opens a new thread in which this agent will answer. `prompt`, which can be a template with blanks, replaces the draft
 * there.
 */
export function summonAgent(agentId: string, prompt?: string): void {
  chooseAddressee(NEW_THREAD, agentId);
  if (prompt !== undefined)
    setPendingChatInsert({ threadId: NEW_THREAD, text: prompt, replaceAll: true, isTemplate: true });
  navigateTo(PATHS.home);
}

/** Chooses who will answer a draft. Without an agent, it is the one that usually answers there. */
export function chooseAddressee(draftId: string, agentId: string | undefined): void {
  useChosen.setState({ [draftId]: agentId });
}

export function useSummonedAgentId(): string | undefined {
  return useChosen((chosen) => chosen[NEW_THREAD]);
}

/**
 * Finds out who will answer a text: the first agent that it mentions, or else the person's choice, or else the one that
 * the backend would choose.
 */
export function useAddressee(threadId: string | undefined, text: string) {
  const agents = useAgents();
  const thread = useThread(threadId);
  const draftId = threadId ?? NEW_THREAD;
  const chosenId = useChosen((state) => state[draftId]);
  const chosen = agents.find(({ id }) => id === chosenId);
  const usual = chosen ?? usualAgent(agents, thread);
  const mentionTexts = useMemo(() => agents.flatMap((agent) => agent.mentionPatterns), [agents]);
  const mentionPattern = useMemo(() => agentMentionPattern(mentionTexts), [mentionTexts]);
  return {
    agent: mentionedAgent(agents, text, usual) ?? usual,
    mentionTexts,
    mentionPattern,
    /** Turns agents' names back into handles. Messages show names, and so these come back when a message is pasted. */
    withHandles: (said: string) =>
      normalizeMentions(
        said,
        agents.map((agent) => ({ label: agent.displayName, insert: mentionOf(agent) })),
      ),
    choose(id: string) {
      chooseAddressee(draftId, id);
      if (threadId) changeThread(threadId, { preferredAgentIds: [id] }).catch(reportErrorToast);
    },
    targetFor: (sent: string) => (mentionedAgent(agents, sent, usual) ?? chosen)?.id,
    /** Whether the choice of a team can be taken back, which is possible until it was asked something. */
    canSendAway: !threadId && chosen !== undefined && isTeam(chosen),
    /** Drops the choice after a message was sent: from then on the thread itself knows who answers. */
    forgetChoice: () => chooseAddressee(draftId, undefined),
  };
}
