import { callBackend, createCatalogue } from "../../backend-access/index.ts";

/** All skills. Every screen reads this list. */
export const skillCatalogue = createCatalogue(() => callBackend("skills"), { skills: [] });

export function skillLabel(name: string): string {
  const { skills } = skillCatalogue.useCatalogue.getState();
  return skills.find((skill) => skill.name.toLowerCase() === name.toLowerCase())?.displayName || name;
}
