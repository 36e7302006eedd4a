import type { TeamResource } from "../../../../shared/conversation/index.ts";
import { toast } from "../../../ui-kit/index.ts";
import { refreshAgents } from "../../agents/index.ts";
import { createCatalogue } from "../../backend-access/index.ts";
import { skillCatalogue } from "../skills/skill-store.ts";
import { askTeam, enterpriseErrorMessage } from "./requests.ts";
import { t } from "./texts.ts";

export const resourceCatalogue = createCatalogue(() => askTeam("teamResources"), { resources: [] });

/** Loads the shared resources, and with them skills and experts, which may have been installed or removed. */
export async function reloadTeam(): Promise<void> {
  await Promise.allSettled([resourceCatalogue.load(), skillCatalogue.load(), refreshAgents()]);
}

/** Installs a shared resource. If that fails, the person is told. */
export async function installFromTeam({ id, displayName: name }: TeamResource): Promise<void> {
  try {
    await askTeam("installTeamResource", { params: { id } });
    toast(t.installed({ name }), { tone: "success" });
  } catch (error) {
    toast(enterpriseErrorMessage(error), { title: t.notInstalled(), tone: "error" });
  }
  await reloadTeam();
}
