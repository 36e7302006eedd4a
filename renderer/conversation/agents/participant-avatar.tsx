import { type CSSProperties, type ReactNode, useState } from "react";
import { type AgentFace, initialsOf, pickInitialsColours } from "../../../shared/conversation/index.ts";
import { classNames } from "../../ui-kit/index.ts";
import styles from "./agent-avatar.module.css";

/** From this size on, as on cards, the picture stands alone and is drawn in soft colours. */
const CARD_SIZE = 44;
const NAMELESS = "智";

export type Participant = Pick<AgentFace, "avatar" | "displayName"> & Partial<AgentFace>;

interface ParticipantAvatarProps {
  readonly agent: Participant;
  readonly size: number;
  readonly className?: string;
  /** Is shown instead of initials when there is neither a picture nor a text. */
  readonly fallback?: ReactNode;
}

function inkOf({ displayName, color }: Participant, size: number): CSSProperties {
  if (size < CARD_SIZE)
    return {
      ...(color && { background: color.primary, color: "#ffffff" }),
      fontSize: size <= 16 ? Math.min(9, size * 0.6) : size <= 24 ? 11 : 12,
    };
  const { background, border, text } = pickInitialsColours(displayName || NAMELESS);
  return { background, boxShadow: `inset 0 0 0 1px ${border}`, color: text, fontSize: size / 3, fontWeight: 600 };
}

/** A picture, or a short text if there is none. */
export function ParticipantAvatar({ agent, size, className, fallback }: ParticipantAvatarProps) {
  const [failed, setFailed] = useState<string>();
  const avatar = agent.avatar.trim();
  const isPicture = /^(\/|https?:\/\/|data:image|blob:)/.test(avatar);
  const shape = { width: size, height: size };
  if (isPicture && avatar !== failed) {
    return (
      <img
        src={avatar}
        alt=""
        draggable={false}
        className={classNames(styles.avatar, className)}
        style={shape}
        onError={() => setFailed(avatar)}
      />
    );
  }
  const text = isPicture ? "" : avatar;
  if (!text && fallback) return fallback;
  return (
    <span
      aria-hidden
      data-text={text || initialsOf(agent.displayName || NAMELESS)}
      className={classNames(styles.avatar, className)}
      style={{ ...shape, ...inkOf(agent, size) }}
    />
  );
}
