import { useMemo, useState } from "react";
import { DEFAULT_AGENT_ID } from "../../../shared/conversation/index.ts";
import { agentMentionPattern } from "../../rich-content/index.ts";
import { useAgents } from "../agents/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { changeThread, useThread } from "../threads/index.ts";

/** Who will answer the text: the first whom it mentions, else the person's choice, else as the backend would have it. */
export function useAddressee(threadId: string | undefined, text: string) {
  const agents = useAgents();
  const { preferredAgentIds = [], participants = [] } = useThread(threadId) ?? {};
  const [chosenId, setChosenId] = useState<string>();
  const candidates = [chosenId, ...preferredAgentIds, ...participants.toReversed(), DEFAULT_AGENT_ID];
  const mentionPattern = useMemo(() => agentMentionPattern(agents.flatMap((agent) => agent.mentionPatterns)), [agents]);
  const usual = candidates.flatMap((id) => agents.find((agent) => agent.id === id) ?? [])[0];
  const handle = text.match(mentionPattern)?.[0]?.toLowerCase();
  const mentioned = [usual, ...agents].find((agent) =>
    agent?.mentionPatterns.some((own) => own.toLowerCase() === handle),
  );
  return {
    agent: mentioned ?? usual,
    mentionPattern,
    choose(id: string) {
      setChosenId(id);
      if (threadId) changeThread(threadId, { preferredAgentIds: [id] }).catch(reportErrorToast);
    },
    /** A mention wins over the choice. */
    targetFor: (sent: string) => (sent.search(mentionPattern) < 0 ? chosenId : undefined),
  };
}
