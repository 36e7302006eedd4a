import type { TemplateMember } from "../../../shared/conversation/index.ts";

const EXPERT_PREFIX = "expert-";

/** The agent that a template names: one that the backend runs, or an expert of the market. */
interface PendingExpert {
  readonly kind: "expert" | "agent";
  readonly id: string;
  readonly displayName: string;
  readonly avatar?: string;
}

interface Known {
  readonly displayName: string;
  readonly avatar: string;
}

type Lookup = (id: string) => Known | undefined;

/** The agent to ask: the template's first member with an id, completed by what the catalogues know about it. */
export function pickTemplateLeadMember(
  members: readonly TemplateMember[],
  getExpertById: Lookup,
  getAgentById: Lookup,
): PendingExpert | undefined {
  for (const { id, catId = "", name, icon } of members) {
    const ids = [id.trim(), catId.trim()];
    const expertId = ids.find((one) => one.startsWith(EXPERT_PREFIX));
    const key = expertId ?? ids.find((one) => one !== "");
    if (!key) continue;
    const known = expertId ? getExpertById(key) : getAgentById(key);
    const avatar = known?.avatar.trim() || icon.trim();
    return {
      kind: expertId ? "expert" : "agent",
      id: key,
      displayName: known?.displayName.trim() || name.trim() || key,
      ...(avatar && { avatar }),
    };
  }
  return undefined;
}
