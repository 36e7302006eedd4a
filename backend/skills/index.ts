/** The skills, and their descriptions for agents. */
export { BUILT_IN_SKILLS } from "./built-in/index.ts";
export { adoptEarlierSkills } from "./earlier-skills.ts";
export { readOwnSkills, skillsFolder } from "./own-skills.ts";
export { namedSkillsNote, skillsPrompt } from "./prompt.ts";
export { SKILL_ROUTES } from "./routes.ts";
export { enabledSkills, isSameSkill } from "./skills.ts";
