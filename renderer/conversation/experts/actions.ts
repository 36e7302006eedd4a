/** The actions on experts. The deletion reports its own failure. */
import type { AgentRecord } from "../../../shared/conversation/index.ts";
import { ended } from "../../../shared/index.ts";
import { confirm, toast } from "../../ui-kit/index.ts";
import { findTeamsOf, refreshAgents, teamCatalogue } from "../agents/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

const REMOVED_MS = 2600;

/**
 * Waits for a change of the experts, and loads them again. If the list can't be loaded now, that happens with the next
 * connection.
 */
export async function changeExperts<Answer>(change: Promise<Answer>): Promise<Answer> {
  const answer = await change;
  await Promise.all([ended(refreshAgents()), teamCatalogue.load()]);
  return answer;
}

function whatItMeansFor(teams: readonly AgentRecord[]): string[] {
  const named = (some: readonly AgentRecord[]) => some.map(({ displayName }) => `「${displayName}」`).join("");
  const left = named(teams.filter(({ memberIds = [] }) => memberIds.length > 1));
  const emptied = named(teams.filter(({ memberIds = [] }) => memberIds.length === 1));
  return [left && t.leavesTeams({ names: left }), emptied && t.emptiesTeams({ names: emptied })].filter(Boolean);
}

/**
 * Deletes an expert, and returns whether it is gone. One from the market is only removed from the person's experts, and
 * can be added again.
 */
export async function deleteExpert({ id, displayName: name, expert: isOfMarket }: AgentRecord): Promise<boolean> {
  const text = isOfMarket ? t.removeText({ name }) : t.deleteText({ name });
  const question = {
    title: isOfMarket ? t.removeTitle() : t.deleteTitle(),
    message: [text, ...whatItMeansFor(findTeamsOf(id))].join("\n"),
    confirmLabel: isOfMarket ? t.remove() : t.delete(),
    danger: !isOfMarket,
  };
  if (!(await confirm(question))) return false;
  try {
    await changeExperts(callBackend("deleteAgent", { params: { id } }));
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: isOfMarket ? t.removeFailed() : t.deleteFailed() });
    return false;
  }
  if (isOfMarket) toast(t.removed({ name }), { title: t.removedTitle(), tone: "success", duration: REMOVED_MS });
  else toast(t.deleted({ name }), { tone: "success" });
  return true;
}
