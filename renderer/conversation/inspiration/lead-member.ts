import type { TemplateMember } from "../../../shared/conversation/index.ts";

const EXPERT_PREFIX = "expert-";

/** An agent that the backend runs, or an expert of the market. */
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

/** Who is asked: the first member that has an id, as the lists know it by now. */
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
