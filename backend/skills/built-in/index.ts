/** The skills that come with the program. */
import { SKILL_DOCUMENT } from "../../../shared/conversation/index.ts";
import { givenFiles } from "../skill-files.ts";
import { type StoredSkill, storedSkill } from "../stored-skill.ts";
import slidesRecipes from "./pptx-craft/references/page-recipes.md?raw";
import posters from "./pptx-craft/references/posters.md?raw";
import slidesDocument from "./pptx-craft/SKILL.md?raw";
import siteDocument from "./workbench-builder/SKILL.md?raw";
import workbookModels from "./xlsx-craft/references/sheet-patterns.md?raw";
import workbookDocument from "./xlsx-craft/SKILL.md?raw";

function builtIn(name: string, iconUrl: string, files: Readonly<Record<string, string>>): StoredSkill {
  return { ...storedSkill(name, "built-in", files[SKILL_DOCUMENT] ?? "", givenFiles(files)), iconUrl };
}

export const BUILT_IN_SKILLS: readonly StoredSkill[] = [
  builtIn("pptx-craft", "/icons/files-ppt.svg", {
    [SKILL_DOCUMENT]: slidesDocument,
    "references/page-recipes.md": slidesRecipes,
    "references/posters.md": posters,
  }),
  builtIn("xlsx-craft", "/icons/files-xlsx.svg", {
    [SKILL_DOCUMENT]: workbookDocument,
    "references/sheet-patterns.md": workbookModels,
  }),
  builtIn("workbench-builder", "/icons/file-html.svg", { [SKILL_DOCUMENT]: siteDocument }),
];
