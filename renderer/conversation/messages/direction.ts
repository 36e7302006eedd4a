/** Finds out to whom a message was sent, and where it came from. */
import { type AgentRecord, agentMentionPattern, type ChatMessage } from "../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export interface Direction {
  readonly type: "whisper" | "crossPost" | "mention";
  /** The ids of agents, or the short id of a thread. */
  readonly targets: readonly string[];
  readonly arrow: "→" | "↗";
}

const SHORT_ID_LENGTH = 8;

type Mentionable = Pick<AgentRecord, "id" | "mentionPatterns">;

export function resolveMessageDirection(message: ChatMessage, agents: readonly Mentionable[]): Direction | undefined {
  const { visibility, whisperTo = [], source, extra, origin, content } = message;
  if (visibility === "whisper" && whisperTo.length > 0) return { type: "whisper", targets: whisperTo, arrow: "→" };
  if (extra?.crossPost) {
    const thread = extra.crossPost.sourceThreadId.replace(/^thread_/, "").slice(0, SHORT_ID_LENGTH);
    return { type: "crossPost", targets: [thread], arrow: "↗" };
  }
  const told = [source?.meta?.targets, extra?.targetAgents].find((targets) => targets && targets.length > 0);
  const targets = told ?? (origin === "callback" ? mentionedIn(content, agents) : []);
  return targets.length > 0 ? { type: "mention", targets, arrow: "→" } : undefined;
}

/** Says where a message was written, unless that was in this window. */
export function describeMessageOrigin({ origin, source }: ChatMessage): string | undefined {
  if (origin === "device-link") return t.fromPhone();
  if (origin === "addin") return t.fromAddin();
  if (origin !== "connector") return undefined;
  return [source?.label?.trim() || t.fromOutside(), source?.sender?.name?.trim()].filter(Boolean).join(" · ");
}

/** The ids of the agents that a text mentions, each once, in the order of the text. */
function mentionedIn(text: string, agents: readonly Mentionable[]): string[] {
  const ids = new Map(
    agents.flatMap(({ id, mentionPatterns }) => mentionPatterns.map((own) => [own.toLowerCase(), id])),
  );
  const handles = text.match(agentMentionPattern(ids.keys())) ?? [];
  return [...new Set(handles.flatMap((handle) => ids.get(handle.toLowerCase()) ?? []))];
}
