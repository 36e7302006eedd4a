/** The skills that a message can name, as the composer's menus and the chips in messages need them. */
import { useEffect } from "react";
import { create } from "zustand";
import type { Skill } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { callBackend } from "../../backend-access/index.ts";

/** Whoever changes the skills tells the page by it. */
const CHANGED = "quorvel:skills-changed";

interface SkillOptions {
  readonly skillOptions: readonly Skill[];
  readonly skillOptionsLoading: boolean;
}

export const useSkillOptions = create<SkillOptions>(() => ({ skillOptions: [], skillOptionsLoading: false }));

let latestLoad = 0;
let isLoaded = false;

/** Once they are there, only `force` reads them anew. A failure leaves what was known. */
export async function loadSkillOptions(force = false): Promise<void> {
  if (isLoaded && !force) return;
  const load = ++latestLoad;
  isLoaded = true;
  useSkillOptions.setState({ skillOptionsLoading: true });
  const answer = await callBackend("skills").catch(() => undefined);
  if (load !== latestLoad) return;
  isLoaded = answer !== undefined;
  useSkillOptions.setState({ ...(answer && { skillOptions: answer.skills }), skillOptionsLoading: false });
}

export function useLoadedSkills(): void {
  useEffect(() => {
    void loadSkillOptions();
    const reload = () => void loadSkillOptions(true);
    window.addEventListener(CHANGED, reload);
    return () => window.removeEventListener(CHANGED, reload);
  }, []);
}

/** Those that agents know of. */
export function matchingSkills(skills: readonly Skill[], query: string, byNameOnly = false): Skill[] {
  return skills.filter(
    ({ enabled, name, displayName, description }) =>
      enabled && isFoundIn([name, displayName, ...(byNameOnly ? [] : [description])], query),
  );
}

export function skillLabel(name: string, { skillOptions } = useSkillOptions.getState()): string {
  return skillOptions.find((skill) => skill.name.toLowerCase() === name.toLowerCase())?.displayName || name;
}
