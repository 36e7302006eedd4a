import { z } from "zod";
import { chipsIn } from "../chips.ts";

export const SKILL_NAME_MAX_LENGTH = 64;

/** The name of a skill, which is also that of its folder and stands between brackets in messages. */
export const SkillNameSchema = z
  .string()
  .transform((name) => name.trim().normalize("NFC"))
  .pipe(
    z
      .string()
      .max(SKILL_NAME_MAX_LENGTH)
      .regex(/^[\p{L}\p{N}](?:[\p{L}\p{M}\p{N}._ -]*[\p{L}\p{M}\p{N}_-])?$/u),
  );

export function isSkillName(name: string): boolean {
  return SkillNameSchema.safeParse(name).success;
}

/** Names a skill in a message that is to be answered with it. */
export function skillToken(name: string): string {
  return `[[skill:${name}]]`;
}

/** The skills that a text names, each once, in the order of the text. */
export function skillsNamedIn(text: string): string[] {
  return [...new Set(chipsIn(text).flatMap(({ isSkill, name }) => (isSkill ? name : [])))];
}
