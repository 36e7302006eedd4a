import { useAgent } from "../agents/index.ts";
import styles from "./bubble.module.css";

/** Decoration: the agent's name stands beside it. */
export function AgentAvatar({ agentId, size }: { readonly agentId: string | undefined; readonly size: number }) {
  const { avatar, displayName = agentId ?? "" } = useAgent(agentId) ?? {};
  if (avatar) return <img src={avatar} alt="" width={size} height={size} draggable={false} className={styles.avatar} />;
  return (
    <span aria-hidden className={styles.avatar} style={{ width: size, height: size }}>
      {[...displayName][0]}
    </span>
  );
}
