import {
  DEFAULT_AGENT_ID,
  type InspirationTemplate,
  type ProductType,
  type TemplateMember,
} from "../../shared/conversation/index.ts";
import { agentById, findAgent } from "../agents/index.ts";
import type { Backend } from "../base/index.ts";
import { BUILT_IN_SKILLS } from "../skills/index.ts";
import { productOf, readExamples } from "./examples.ts";
import { TEMPLATES } from "./template-list.ts";

/** By what the work is to give. */
const SKILLS: Partial<Record<ProductType, string>> = {
  ppt: "pptx-craft",
  xlsx: "xlsx-craft",
  html: "workbench-builder",
};

export async function listTemplates(backend: Backend): Promise<InspirationTemplate[]> {
  const examples = await readExamples(backend);
  return TEMPLATES.map(({ category, type, agentId, tags, ...template }) => {
    const example = examples.get(template.id);
    const skill = BUILT_IN_SKILLS.find(({ name }) => name === SKILLS[type]);
    return {
      ...template,
      skills: skill ? [{ id: skill.name, icon: skill.iconUrl }] : [],
      agents: [memberOf(backend, agentId)],
      tags: [category, ...tags],
      products: [],
      ...(example && productOf({ ...template, type }, example)),
    };
  });
}

/** A team that the person has deleted leaves the work to the assistant too. */
function memberOf(backend: Backend, agentId = DEFAULT_AGENT_ID): TemplateMember {
  const { id, displayName: name, avatar: icon } = findAgent(backend, agentId) ?? agentById(backend, DEFAULT_AGENT_ID);
  return { id, name, icon };
}
