import { useMemo } from "react";
import { QUICK_ACTIONS } from "../../../shared/conversation/index.ts";
import type { RichContentHost } from "../../rich-content/index.ts";
import { skillCatalogue } from "../extensions/index.ts";
import { normalizeSkillPhrases } from "./clean-ups.ts";
import { ACTIONS } from "./quick-actions/actions.ts";

const quickActions = QUICK_ACTIONS.map((label) => ({ label, icon: ACTIONS[label].icon }));

/** The names and icons by which messages show the chips in their text. */
export function useChipVocabulary(): NonNullable<RichContentHost["vocabulary"]> {
  const skills = skillCatalogue.useCatalogue((catalogue) => catalogue.skills);
  return useMemo(
    () => ({ quickActions, skills: new Map(skills.map((skill) => [skill.name.toLowerCase(), skill.displayName])) }),
    [skills],
  );
}

/** Turns phrases such as "使用…技能" into the chip of that skill, as if it had been picked from the menu. */
export function withSkillTokens(text: string): string {
  const { skills } = skillCatalogue.useCatalogue.getState();
  const names = skills.flatMap(({ enabled, name }) => (enabled ? name : []));
  return names.length > 0 ? normalizeSkillPhrases(text, names) : text;
}
