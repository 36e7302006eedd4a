/** Reads the person's own skills, which have a folder each. */
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { isSkillName, SKILL_DOCUMENT } from "../../shared/conversation/index.ts";
import { decodeText } from "../../shared/index.ts";
import { logFailure, type Settings } from "../base/index.ts";
import { kindOf } from "../files/index.ts";
import { filesIn } from "./skill-files.ts";
import { isSameSkill } from "./skills.ts";
import { type StoredSkill, storedSkill } from "./stored-skill.ts";

/** The prefix of a folder that isn't a skill yet, or no longer is one. */
export const DRAFT_PREFIX = ".draft-";

/** The prefix of a skill that is being replaced. */
export const REPLACED_PREFIX = ".replaced-";

export function skillsFolder({ dataRoot }: Settings): string {
  return join(dataRoot, "skills");
}

/** Removes a draft. If that fails now, it is removed at the next start. */
export async function removeDraft(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch((error) => logFailure("removing a skill's files", error));
}

/** Reads a skill. Undefined if its document is missing, or is no text. */
export async function readOwnSkill(settings: Settings, name: string): Promise<StoredSkill | undefined> {
  const files = filesIn(join(skillsFolder(settings), name));
  const document = await files.read(SKILL_DOCUMENT);
  const text = document && decodeText(document)?.text;
  return text === undefined ? undefined : storedSkill(name, "local", text, files);
}

/** Reads all skills. A folder that can't be read is skipped, and doesn't prevent the start. */
export async function readOwnSkills(settings: Settings): Promise<StoredSkill[]> {
  const folder = skillsFolder(settings);
  try {
    await mkdir(folder, { recursive: true });
    const entries = await readdir(folder, { withFileTypes: true });
    const kinds = await Promise.all(entries.map((entry) => kindOf(join(folder, entry.name), entry)));
    const names = entries.filter((_, index) => kinds[index]?.isDirectory()).map(({ name }) => name);
    const skills: StoredSkill[] = [];
    for (const name of [...names, ...(await restoreReplaced(folder, names))]) {
      if (name.startsWith(DRAFT_PREFIX)) await removeDraft(join(folder, name));
      if (!isSkillName(name)) continue;
      const skill = await readOwnSkill(settings, name).catch((error) => logFailure(`reading the skill ${name}`, error));
      if (skill) skills.push(skill);
    }
    return skills;
  } catch (error) {
    logFailure("reading the skills", error);
    return [];
  }
}

/**
 * Restores the old skill if the program was killed between the two steps of a replacement, when neither is in its
 * place.
 */
async function restoreReplaced(folder: string, names: readonly string[]): Promise<string[]> {
  const restored: string[] = [];
  for (const replaced of names.filter((one) => one.startsWith(REPLACED_PREFIX))) {
    const name = replaced.slice(REPLACED_PREFIX.length);
    if (names.some((one) => isSameSkill(one, name))) await removeDraft(join(folder, replaced));
    else
      await rename(join(folder, replaced), join(folder, name)).then(
        () => restored.push(name),
        (error) => logFailure(`restoring the skill ${name}`, error),
      );
  }
  return restored;
}
