import { readFrontMatterField, type Skill, splitFrontMatter } from "../../shared/conversation/index.ts";
import { compact } from "../../shared/index.ts";
import type { SkillFiles } from "./skill-files.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The skills that the person has added, by name. */
    readonly ownSkills: Map<string, StoredSkill>;
  }
}

export interface StoredSkill extends Omit<Skill, "enabled"> {
  readonly version?: string | undefined;
  readonly author?: string | undefined;
  /** The skill's document without the header. */
  readonly instructions: string;
  readonly files: SkillFiles;
}

/** Creates a skill. `name` is the name of its folder. */
export function storedSkill(name: string, source: string, document: string, files: SkillFiles): StoredSkill {
  const { header, body } = splitFrontMatter(document);
  const field = (key: string) => readFrontMatterField(header, key) || undefined;
  return compact({
    name,
    // The new name of a renamed skill replaces its title.
    displayName: (field("name") === name && (field("displayName") ?? field("title"))) || name,
    description: field("description") ?? "",
    category: field("category"),
    version: field("version"),
    author: field("author"),
    source,
    instructions: body,
    files,
  });
}
