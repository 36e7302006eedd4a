import { callBackend, createCatalogue } from "../../backend-access/index.ts";

/** The skills that there are, as every screen reads them. */
export const skillCatalogue = createCatalogue(() => callBackend("skills"), { skills: [] });

export function skillLabel(name: string): string {
  const { skills } = skillCatalogue.useCatalogue.getState();
  return skills.find((skill) => skill.name.toLowerCase() === name.toLowerCase())?.displayName || name;
}
