import { z } from "zod";
import { SKILL_DOCUMENT } from "../../shared/conversation/index.ts";
import { documentText, pieceOf } from "../files/index.ts";
import { enabledSkills, isSameSkill } from "../skills/index.ts";
import { defineTool } from "./tool.ts";

export const readSkill = defineTool({
  name: "read_skill",
  description:
    "Gives a skill's instructions and the list of its files, or with a path the text of one of those files. Nothing in a skill can be run.",
  input: z.object({
    name: z.string(),
    path: z.string().optional().describe("As the list of files has it"),
    offset: z.int().min(0).optional().describe("The character at which to begin"),
  }),
  async run({ name, path, offset = 0 }, { backend, signal, maxBytes }) {
    const skills = enabledSkills(backend);
    // People use a skill's title, and so do models that answer them.
    const skill = skills.find((one) => isSameSkill(one.name, name)) ?? skills.find((one) => one.displayName === name);
    if (!skill) throw new Error(`There is no skill ${name}, or the person has switched it off`);
    if (path === undefined || path === SKILL_DOCUMENT) {
      const others = (await skill.files.list()).filter((file) => file.path !== SKILL_DOCUMENT);
      const list = others.map((file) => `- ${file.path} (${file.size} bytes)`);
      const files = offset === 0 && list.length > 0 ? `\n\nFiles of this skill:\n${list.join("\n")}` : "";
      return pieceOf(skill.instructions, offset, maxBytes) + files;
    }
    const bytes = await skill.files.read(path);
    if (!bytes) throw new Error(`The skill ${skill.name} has no file ${path}`);
    const text = await documentText(path, bytes, signal);
    if (text === undefined) throw new Error(`${path} is not a text file, nor a document that can be read`);
    return pieceOf(text, offset, maxBytes);
  },
});
