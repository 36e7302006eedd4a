import { useState } from "react";
import type { AgentConfig } from "../../../../shared/conversation/index.ts";
import styles from "./menus.module.css";

/** A picture, or else the avatar's own text or an initial on the agent's colour. */
export function MentionAvatar({ agent: { avatar, displayName, color } }: { readonly agent: AgentConfig }) {
  const [hasFailed, setFailed] = useState(false);
  const isPicture = /^(https?:\/\/|\/|data:image)/.test(avatar.trim());
  if (isPicture && !hasFailed)
    return <img src={avatar} alt="" className={styles.avatar} onError={() => setFailed(true)} />;
  return (
    <span aria-hidden className={styles.avatar} style={{ background: color.primary || "#7AAEFF" }}>
      {(!isPicture && avatar.trim()) || [...displayName][0]}
    </span>
  );
}

export function AgentFace({ agent }: { readonly agent: AgentConfig }) {
  return (
    <>
      <MentionAvatar agent={agent} />
      <span>{agent.displayName}</span>
      <span className={styles.remark} title={agent.roleDescription}>
        {agent.roleDescription}
      </span>
    </>
  );
}
