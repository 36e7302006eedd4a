import {
  type AgentRecord,
  DEFAULT_AGENT_ID,
  type InspirationTemplate,
  quickActionToken,
} from "../../../shared/conversation/index.ts";
import { expertCatalogue, findAgent, useAgentCatalogue } from "../agents/index.ts";
import { offers } from "../backend-access/index.ts";
import { navigateTo, threadPath } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { chooseAddressee, chooseForSlides, summonAgent } from "../composer/index.ts";
import { trackAnalyticsEvent } from "../diagnostics/index.ts";
import { takeFromMarket } from "../experts/index.ts";
import { pickTemplateLeadMember } from "./lead-member.ts";
import { PRODUCT_TYPES } from "./product-types.ts";
import { categoryOf } from "./tags.ts";

/** The text for the composer: the chips for the kind of work and the skills, and the prompt with its blanks. */
function composerText({ prompt, skills, products: [product] }: InspirationTemplate): string {
  const action = product && PRODUCT_TYPES[product.type].action;
  return [action && quickActionToken(action), ...skills.map(({ id }) => `[[skill:${id}]]`), prompt]
    .filter(Boolean)
    .join(" ");
}

interface Lead {
  readonly agent?: AgentRecord | undefined;
  /** The expert couldn't be added from the market. The person has been told. */
  readonly isMissing?: boolean;
}

/** Finds the agent for a template. An expert of the market is first added to the person's own. */
async function leadOf(template: InspirationTemplate): Promise<Lead> {
  const { getState } = expertCatalogue.useCatalogue;
  if (offers("expertMarket") && getState().status !== "ready") await expertCatalogue.load();
  const { experts } = getState();
  const inMarket = (id: string) => experts.find(({ expertId }) => expertId === id);
  const lead = pickTemplateLeadMember(template.agents, inMarket, findAgent);
  const offered = lead?.kind === "expert" ? inMarket(lead.id) : undefined;
  if (offered) {
    const agent = await takeFromMarket(offered);
    return { agent, isMissing: !agent };
  }
  const { agents } = useAgentCatalogue.getState();
  return {
    agent:
      agents.find(({ id }) => id === lead?.id) ?? agents.find(({ displayName }) => displayName === lead?.displayName),
  };
}

/**
 * Puts a template's request into the composer of a new thread, or of the given one, in place of the draft there. It
 * also chooses the agent for the work. Returns false if that has failed; the person has then been told.
 */
export async function applyTemplate(template: InspirationTemplate, threadId: string = NEW_THREAD): Promise<boolean> {
  const { agent, isMissing } = await leadOf(template);
  if (isMissing) return false;
  const [product] = template.products;
  trackAnalyticsEvent({
    event_name: "homeInspirationCaseMakeSame",
    page_id: "homeWorkspace",
    element_type: "button",
    properties: { case_id: template.id, category_id: categoryOf(template.tags) },
  });
  if (product?.style) chooseForSlides(threadId, { style: product.style });
  const text = composerText(template);
  if (threadId === NEW_THREAD) {
    summonAgent(agent?.id ?? DEFAULT_AGENT_ID, text);
    return true;
  }
  // This chooses the agent for the next message only. If nothing is sent, the thread's usual agent stays.
  if (agent) chooseAddressee(threadId, agent.id);
  setPendingChatInsert({ threadId, text, replaceAll: true, isTemplate: true });
  navigateTo(threadPath(threadId));
  return true;
}
