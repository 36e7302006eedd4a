import { DEFAULT_AGENT_ID, type InspirationTemplate, quickActionToken } from "../../../shared/conversation/index.ts";
import { expertCatalogue, findAgent, useAgentCatalogue } from "../agents/index.ts";
import { NEW_THREAD } from "../chat/index.ts";
import { chooseForSlides, summonAgent } from "../composer/index.ts";
import { trackAnalyticsEvent } from "../diagnostics/index.ts";
import { pickTemplateLeadMember } from "./lead-member.ts";
import { PRODUCT_TYPES } from "./product-types.ts";
import { categoryOf } from "./tags.ts";

/** With the chips for what is to be made and how, and with the template's blanks. */
function composerText({ prompt, skills, products: [product] }: InspirationTemplate): string {
  const action = product && PRODUCT_TYPES[product.type].action;
  return [action && quickActionToken(action), ...skills.map(({ id }) => `[[skill:${id}]]`), prompt]
    .filter(Boolean)
    .join(" ");
}

/** The home screen's composer then holds the request, in place of what was there, for whoever does such work best. */
export function applyTemplate(template: InspirationTemplate): void {
  const { experts } = expertCatalogue.useCatalogue.getState();
  const lead = pickTemplateLeadMember(
    template.agents,
    (id) => experts.find(({ expertId }) => expertId === id),
    findAgent,
  );
  // An expert of the market answers once the person has added it, under an id of its own.
  const { agents } = useAgentCatalogue.getState();
  const agent =
    agents.find(({ id }) => id === lead?.id) ?? agents.find(({ displayName }) => displayName === lead?.displayName);
  const [product] = template.products;
  trackAnalyticsEvent({
    event_name: "homeInspirationCaseMakeSame",
    page_id: "homeWorkspace",
    element_type: "button",
    properties: { case_id: template.id, category_id: categoryOf(template.tags) },
  });
  if (product?.style) chooseForSlides(NEW_THREAD, { style: product.style });
  summonAgent(agent?.id ?? DEFAULT_AGENT_ID, composerText(template));
}
