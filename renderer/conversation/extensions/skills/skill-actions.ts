/** The actions on skills. */
import { type Skill, skillToken } from "../../../../shared/conversation/index.ts";
import { confirm, toast } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { navigateTo, PATHS } from "../../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../../chat/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { skillCatalogue } from "./skill-store.ts";
import { t } from "./texts.ts";

/** Switches a skill on or off. The switch moves at once, and back if the backend refuses. */
export async function enableSkill({ name }: Skill, enabled: boolean): Promise<void> {
  const store = () => callBackend("enableSkill", { body: { name, enabled } });
  await skillCatalogue
    .change(
      ({ skills }) => ({ skills: skills.map((skill) => (skill.name === name ? { ...skill, enabled } : skill)) }),
      store,
    )
    .catch((error) => reportErrorToast(error, { fallbackTitle: t.changeFailed() }));
}

/** Deletes a skill, and returns whether it is gone. */
export async function deleteSkill({ name, displayName }: Skill): Promise<boolean> {
  const question = {
    title: t.deleteTitle(),
    message: t.deleteText({ name: displayName }),
    confirmLabel: t.delete(),
    danger: true,
  };
  if (!(await confirm(question))) return false;
  try {
    await callBackend("deleteSkill", { query: { name } });
  } catch (error) {
    reportErrorToast(error, { fallbackTitle: t.deleteFailed() });
    return false;
  }
  await skillCatalogue.load();
  toast(t.deleted({ name: displayName }), { tone: "success" });
  return true;
}

/** Opens a new thread with a message that uses the skill. */
export function tryOutSkill({ name }: Skill): void {
  setPendingChatInsert({ threadId: NEW_THREAD, text: `${skillToken(name)} ` });
  navigateTo(PATHS.home);
}
