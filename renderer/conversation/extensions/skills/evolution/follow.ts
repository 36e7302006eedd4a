/**
 * Notifies the person when the cloud suggests changes to skills, or has made some. A click on the notification shows
 * them.
 */
import type { SocketEvent } from "../../../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../../../shared/index.ts";
import { toast } from "../../../../ui-kit/index.ts";
import { findAgent } from "../../../agents/index.ts";
import { stopAll } from "../../../base/index.ts";
import { subscribeDesktopMessages } from "../../../desktop/index.ts";
import { type Notice, requestDesktopNotice } from "../../../notices/index.ts";
import { onSocketEvent } from "../../../socket/index.ts";
import { suggestionCatalogue } from "./suggestions.ts";
import { t } from "./texts.ts";

const SHOWN_MS = 8000;

const openSkillSuggestions = () =>
  runUnobserved(async () => (await import("./suggestions-dialog.tsx")).openSkillSuggestions());
const openSkillChangelog = (skillName: string) =>
  runUnobserved(async () => (await import("./changelog-dialog.tsx")).openSkillChangelog(skillName));

type EvolvedSkill = Pick<SocketEvent<"evolution:generated">, "skillName" | "agentId">;

function announce(
  { skillName, agentId }: EvolvedSkill,
  body: string,
  notice: Pick<Notice, "action">,
  open: () => void,
): void {
  const title = t.done({ agent: (agentId && findAgent(agentId)?.displayName) || agentId || t.agent() });
  requestDesktopNotice({ title, body, type: "success", skillName, ...notice });
  toast(body, { title, tone: "success", duration: SHOWN_MS, action: { label: t.view(), run: open } });
}

export function followSkillEvolution(): () => void {
  return stopAll([
    onSocketEvent("evolution:generated", (event) => {
      const { skillName } = event;
      if (!skillName) return;
      announce(event, t.generated({ name: skillName }), { action: "evolution-suggestions" }, openSkillSuggestions);
      void suggestionCatalogue.load();
    }),
    onSocketEvent("evolution:published", (event) => {
      const { skillName } = event;
      const open = () => openSkillChangelog(skillName);
      if (skillName) announce(event, t.published({ name: skillName }), { action: "evolution-changelog" }, open);
    }),
    subscribeDesktopMessages("evolution-suggestions", openSkillSuggestions),
    subscribeDesktopMessages("evolution-changelog", ({ skillName }) => openSkillChangelog(skillName)),
  ]);
}
