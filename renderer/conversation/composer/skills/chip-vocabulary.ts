import { useMemo } from "react";
import { QUICK_ACTIONS } from "../../../../shared/conversation/index.ts";
import type { RichContentHost } from "../../../rich-content/index.ts";
import { ACTIONS } from "../quick-actions/actions.ts";
import { useSkillOptions } from "./skill-options.ts";

const quickActions = QUICK_ACTIONS.map((label) => ({ label, icon: ACTIONS[label].icon }));

/** How messages show the chips that they were written with. */
export function useChipVocabulary(): NonNullable<RichContentHost["vocabulary"]> {
  const skills = useSkillOptions(({ skillOptions }) => skillOptions);
  return useMemo(
    () => ({ quickActions, skills: new Map(skills.map((skill) => [skill.name.toLowerCase(), skill.displayName])) }),
    [skills],
  );
}
