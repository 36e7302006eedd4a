/** Tells a model that has called an unavailable tool how to get it. */
import { documentOfTool } from "../../shared/agent-tools/index.ts";
import type { AgentContext } from "./skill.ts";

type Surroundings = Pick<AgentContext, "slides" | "workbook" | "connectors">;

export function missingTool(name: string, onOffer: readonly string[], turn: Surroundings): Error {
  const way = documentToolHint(name, onOffer, turn) ?? turn.connectors.wayTo(name, onOffer) ?? namesLike(name, onOffer);
  return new Error([`No tool named ${name} is on offer now.`, way].filter(Boolean).join(" "));
}

function documentToolHint(
  name: string,
  onOffer: readonly string[],
  { slides, workbook }: Surroundings,
): string | undefined {
  const kind = documentOfTool(name);
  if (!kind) return undefined;
  const [opener, open] = kind === "workbook" ? ["open_xlsx", workbook] : ["open_pptx", slides];
  if (open.tools.length === 0) {
    const isClosed = `It needs an open ${kind}, and none is open.`;
    return onOffer.includes(opener) ? `${isClosed} Call ${opener} first.` : isClosed;
  }
  if (!onOffer.some((one) => documentOfTool(one) === kind)) return "Only your team's leader can use it.";
  if (slides.hiddenTools.includes(name)) return "Ask for it with show_more_deck_tools.";
  if (name === "compose_deck")
    return "It makes the pages of a new deck in a style, and only once. Add further ones with append_slide.";
  return onOffer.includes("compose_deck") ? "Make the new deck's pages with compose_deck first." : undefined;
}

/** The available tools whose names share the most words with this one. */
function namesLike(name: string, onOffer: readonly string[]): string | undefined {
  const words = new Set(name.toLowerCase().split(/[^a-z]+/));
  const shared = onOffer.map((one) => one.split("_").filter((word) => words.has(word)).length);
  const most = Math.max(0, ...shared);
  const near = onOffer.filter((_, index) => most > 0 && shared[index] === most);
  return near.length > 0 ? `Perhaps you mean ${near.join(" or ")}.` : undefined;
}
