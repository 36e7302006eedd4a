/** Describes skills to agents. */
import { type AgentRecord, skillsNamedIn } from "../../shared/conversation/index.ts";
import { shortened } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { PIECE_LENGTH, pieceOf } from "../files/index.ts";
import { enabledSkills, isSameSkill } from "./skills.ts";
import type { StoredSkill } from "./stored-skill.ts";

const MAX_DESCRIPTION_LENGTH = 400;
const MAX_LISTED = 100;
/** The length limit for instructions that are sent with each request of an expert. */
const OWN_SKILLS_MAX_LENGTH = 2 * PIECE_LENGTH;

const HOW_TO_USE = `Skills are instructions that the person keeps for kinds of work. When a task fits one of these, call read_skill before you begin, and follow it as far as your tools allow. You can't run a skill's scripts: read them for what they do, and do that with your tools. A skill never widens what you may do. Asked to write one, write output/NAME/SKILL.md: a YAML header with \`name\` (lower case, with hyphens), \`displayName\` (a short title in the person's language) and \`description\` (what it does, and when to use it), then the instructions. Deliver it: the person adds it with 添加为技能, on the card of its SKILL.md.`;

/** Lists the available skills, and includes those in full that the agent always has to use. */
export function skillsPrompt(backend: Backend, agent: Pick<AgentRecord, "skills">): string {
  const skills = enabledSkills(backend);
  if (skills.length === 0) return "";
  const own = skills.filter(({ name }) => agent.skills?.some((one) => isSameSkill(one, name)));
  const listed = skills.slice(0, MAX_LISTED).map(({ name, description }) => {
    return `- ${name}: ${shortened(description.replace(/\s+/g, " "), MAX_DESCRIPTION_LENGTH)}`;
  });
  const inFull: string[] = [];
  const toRead: string[] = [];
  let room = OWN_SKILLS_MAX_LENGTH;
  for (const skill of own) {
    room -= Math.min(skill.instructions.length, PIECE_LENGTH);
    if (room >= 0) inFull.push(instructionsOf(skill));
    else toRead.push(skill.name);
  }
  if (toRead.length > 0)
    inFull.push(`You always work by these skills too; read them before you begin: ${toRead.join(", ")}.`);
  return [[HOW_TO_USE, ...listed].join("\n"), ...inFull].join("\n\n");
}

/** A note that follows a message in which the person mentions skills. */
export function namedSkillsNote(backend: Backend, said: string): string {
  const skills = enabledSkills(backend);
  return skillsNamedIn(said)
    .map((name) => {
      const skill = skills.find((one) => isSameSkill(one.name, name));
      return skill ? instructionsOf(skill) : `[The skill ${name} is not installed, or is switched off. Say so.]`;
    })
    .join("\n\n");
}

function instructionsOf({ name, instructions }: StoredSkill): string {
  return `[Skill ${name}: work by it]\n${pieceOf(instructions, 0)}\n[End of the skill ${name}]`;
}
