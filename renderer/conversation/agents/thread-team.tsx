import type { Thread } from "../../../shared/conversation/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { AgentAvatar } from "./agent-avatar.tsx";
import { useUsualFace } from "./agent-catalogue.ts";

const t = defineMessages({ answers: ["专家团：{name}", "Team: {name}"] });

/** Marks a thread in which a team answers. */
export function ThreadTeam({ thread, size }: { readonly thread: Thread; readonly size: number }) {
  const face = useUsualFace(thread);
  if (!face?.memberIds) return null;
  const label = t.answers({ name: face.displayName });
  return (
    <span role="img" aria-label={label} title={label} style={{ display: "flex" }}>
      <AgentAvatar agent={face} size={size} />
    </span>
  );
}
