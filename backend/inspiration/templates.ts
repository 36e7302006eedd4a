import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import { unlessMissing } from "../../machine/index.ts";
import {
  DEFAULT_AGENT_ID,
  EXAMPLE_PREFIX,
  type Example,
  ExampleSchema,
  type InspirationTemplate,
  type ProductType,
  type TemplateMember,
} from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import { agentById, findAgent } from "../agents/index.ts";
import type { Backend } from "../base/index.ts";
import { BUILT_IN_SKILLS } from "../skills/index.ts";
import { TEMPLATES } from "./template-list.ts";

const EXTENSIONS = { ppt: "pptx", xlsx: "xlsx", markdown: "md", html: "html", image: "svg" } as const;

/** The skills by the kind of result. */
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

/** The agent for a template. If the person has deleted its team, this is the assistant. */
function memberOf(backend: Backend, agentId = DEFAULT_AGENT_ID): TemplateMember {
  const { id, displayName: name, avatar: icon } = findAgent(backend, agentId) ?? agentById(backend, DEFAULT_AGENT_ID);
  return { id, name, icon };
}

type Shown = Pick<InspirationTemplate, "products" | "cover">;

/** Reads the examples of the templates' results. They are created by the build, and without one there are none. */
async function readExamples({ settings: { examplesFolder } }: Backend): Promise<Map<string, Example>> {
  const text = examplesFolder && (await unlessMissing(readFile(join(examplesFolder, "examples.json"), "utf8")));
  return new Map(text ? Object.entries(z.record(z.string(), ExampleSchema).parse(JSON.parse(text))) : []);
}

interface Asked {
  readonly id: string;
  readonly title: string;
  readonly type: ProductType;
}

function productOf({ id, title, type }: Asked, { style, pages }: Example): Shown {
  const at = (name: string) => `${EXAMPLE_PREFIX}${id}/${name}`;
  const file = at(`example.${EXTENSIONS[type]}`);
  const slides = pages?.map((page, index) => ({
    slideId: `slide-${index + 1}`,
    pageNumber: index + 1,
    title: page,
    path: at(`page-${index + 1}.webp`),
  }));
  return compact({
    products: [
      compact({ type, name: `${title}.${EXTENSIONS[type]}`, path: slides?.[0]?.path ?? file, style, pages: slides }),
    ],
    cover: type === "image" ? file : at("cover.webp"),
  });
}
