/** The cloud's suggestions for skills, and the changes that it has made. */
import type { SkillSuggestion } from "../../../../../shared/conversation/index.ts";
import { callBackend, createCatalogue } from "../../../backend-access/index.ts";

export const suggestionCatalogue = createCatalogue(() => callBackend("skillSuggestions"), { suggestions: [] });

const ANSWERS = {
  accept: async (skillName: string) =>
    (await callBackend("acceptSkillSuggestions", { body: { skillName } })).acceptedCount,
  reject: async (skillName: string) =>
    (await callBackend("rejectSkillSuggestions", { body: { skillName } })).rejectedCount,
};
export type Verdict = keyof typeof ANSWERS;

interface BatchOutcome {
  readonly count: number;
  readonly hasError: boolean;
  readonly firstError?: unknown;
}

/** Accepts or rejects several suggestions, one after the other. A failure doesn't stop the others. */
export async function postSkillBatch(verdict: Verdict, skills: readonly SkillSuggestion[]): Promise<BatchOutcome> {
  let count = 0;
  const errors: unknown[] = [];
  for (const { skillName } of skills) {
    try {
      count += (await ANSWERS[verdict](skillName)) ?? 0;
    } catch (error) {
      errors.push(error);
    }
  }
  return { count, hasError: errors.length > 0, ...(errors.length > 0 && { firstError: errors[0] }) };
}
