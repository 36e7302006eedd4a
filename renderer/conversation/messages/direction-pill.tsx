import type { CSSProperties, ReactNode } from "react";
import { type ChatMessage, DEFAULT_AGENT_ID } from "../../../shared/conversation/index.ts";
import { useAgent, useAgentFaces, useAgents } from "../agents/index.ts";
import { useUser } from "../session/index.ts";
import styles from "./bubble.module.css";
import { resolveMessageDirection } from "./direction.ts";
import { t } from "./texts.ts";

const UNKNOWN_AGENT_COLOR = "#9B7EBD";
const RING_MS = 1500;

function inkOf(color: string | undefined): CSSProperties {
  return { color: color ?? UNKNOWN_AGENT_COLOR };
}

/** Shows to whom a message was sent, unless that is obvious. */
export function DirectionPill({ message }: { readonly message: ChatMessage }): ReactNode {
  const faces = useAgentFaces();
  const direction = resolveMessageDirection(message, useAgents());
  if (!direction) return null;
  const { type, targets, arrow } = direction;
  if (type === "mention" && targets.every((id) => id === DEFAULT_AGENT_ID)) return null;
  const face = (id: string | undefined) => faces.find((one) => one.id === id);
  const labels = type === "crossPost" ? targets : targets.map((id) => `@${face(id)?.displayName ?? id}`);
  return (
    <span className={styles.pill} style={inkOf(type === "crossPost" ? undefined : face(targets[0])?.color.primary)}>
      <span>
        {arrow} {labels.join(" + ")}
      </span>
    </span>
  );
}

function showMessage(id: string): void {
  const message = document.querySelector<HTMLElement>(`[data-message-id="${CSS.escape(id)}"]`);
  if (!message) return;
  message.scrollIntoView({ block: "center", behavior: "smooth" });
  message.dataset.pointedAt = "";
  setTimeout(() => delete message.dataset.pointedAt, RING_MS);
}

/** Shows which message this one answers. A click scrolls there, if the list has that message. */
export function ReplyChip({ message: { replyPreview, replyTo } }: { readonly message: ChatMessage }): ReactNode {
  const agent = useAgent(replyPreview?.senderAgentId);
  const { userName } = useUser();
  if (!replyPreview || !replyTo) return null;
  const { senderAgentId, content, deleted } = replyPreview;
  const name = senderAgentId ? `@${agent?.displayName ?? senderAgentId}` : userName;
  const text = deleted ? t.deletedMessage() : [name, content].filter(Boolean).join(": ");
  return (
    <button
      type="button"
      title={text}
      className={styles.replyChip}
      style={inkOf(agent?.color.primary)}
      onClick={() => showMessage(replyTo)}
    >
      <span>↩ {text}</span>
    </button>
  );
}
