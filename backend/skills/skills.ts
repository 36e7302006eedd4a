/** All skills: the person's own, and those that come with the program. */
import type { RouteAnswer, Skill, SkillDetail } from "../../shared/conversation/index.ts";
import { decodeText } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { mediaTypeOf } from "../files/index.ts";
import { isPictureName } from "../models/index.ts";
import { readPreference, writePreference } from "../store/index.ts";
import { BUILT_IN_SKILLS } from "./built-in/index.ts";
import { treeOf } from "./skill-files.ts";
import type { StoredSkill } from "./stored-skill.ts";

/** Tells whether two names mean the same skill. On some systems, names that differ only in case would share a folder. */
export function isSameSkill(one: string, other: string): boolean {
  return one.normalize("NFC").toLowerCase() === other.normalize("NFC").toLowerCase();
}

/** All skills. One of the person's own replaces a built-in one with the same name. */
function allSkills({ ownSkills }: Backend): StoredSkill[] {
  const own = [...ownSkills.values()].sort((one, other) => one.displayName.localeCompare(other.displayName, "zh"));
  return [...own, ...BUILT_IN_SKILLS.filter(({ name }) => !own.some((skill) => isSameSkill(skill.name, name)))];
}

export function findSkill(backend: Backend, name: string): StoredSkill | undefined {
  return allSkills(backend).find((skill) => isSameSkill(skill.name, name));
}

function skillNamed(backend: Backend, name: string): StoredSkill {
  return findSkill(backend, name) ?? refuse("SKILL_NOT_FOUND");
}

function disabledSkills({ store }: Backend): readonly string[] {
  return readPreference(store, "disabledSkills") ?? [];
}

/** The skills that are described to agents. */
export function enabledSkills(backend: Backend): StoredSkill[] {
  const disabled = disabledSkills(backend);
  return allSkills(backend).filter(({ name }) => !disabled.includes(name));
}

export function listSkills(backend: Backend): Skill[] {
  const disabled = disabledSkills(backend);
  return allSkills(backend).map((skill) => ({ ...skill, enabled: !disabled.includes(skill.name) }));
}

export function enableSkill(backend: Backend, name: string, enabled: boolean): Skill {
  const skill = skillNamed(backend, name);
  const others = disabledSkills(backend).filter((other) => other !== skill.name);
  writePreference(backend.store, "disabledSkills", enabled ? others : [...others, skill.name]);
  return { ...skill, enabled };
}

export async function skillDetail(backend: Backend, name: string): Promise<SkillDetail> {
  const skill = skillNamed(backend, name);
  const enabled = !disabledSkills(backend).includes(skill.name);
  return { ...skill, enabled, files: treeOf(await skill.files.list()) };
}

export async function readSkillFile(backend: Backend, name: string, path: string): Promise<RouteAnswer<"skillFile">> {
  const bytes = (await skillNamed(backend, name).files.read(path)) ?? refuse("FILE_NOT_FOUND");
  const isPicture = isPictureName(path);
  const content = isPicture ? `data:${mediaTypeOf(path)};base64,${bytes.toString("base64")}` : decodeText(bytes)?.text;
  return { content: content ?? refuse("NOT_TEXT"), isPicture };
}
