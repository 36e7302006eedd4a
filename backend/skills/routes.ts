import type { Handlers } from "../base/index.ts";
import { deleteSkill, installSkill } from "./installing.ts";
import { enableSkill, listSkills, readSkillFile, skillDetail } from "./skills.ts";

export const SKILL_ROUTES = {
  skills: (backend) => ({ skills: listSkills(backend) }),
  skillDetail: (backend, { query }) => skillDetail(backend, query.name),
  skillFile: (backend, { query }) => readSkillFile(backend, query.name, query.path),
  installSkill: (backend, { query: { name, replace }, body }) =>
    installSkill(backend, { name, replace: replace === "true" }, body),
  enableSkill: (backend, { body }) => enableSkill(backend, body.name, body.enabled),
  async deleteSkill(backend, { query }) {
    await deleteSkill(backend, query.name);
    return { ok: true };
  },
} satisfies Partial<Handlers>;
