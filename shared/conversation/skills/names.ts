import { z } from "zod";
import { chipsIn } from "../chips.ts";

export const SKILL_NAME_MAX_LENGTH = 64;

/** It names a folder, and stands in messages between brackets. */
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

/** How a message names a skill that it is to be answered with. */
export function skillToken(name: string): string {
  return `[[skill:${name}]]`;
}

/** Each once, in the order of the text. */
export function skillsNamedIn(text: string): string[] {
  return [...new Set(chipsIn(text).flatMap(({ isSkill, name }) => (isSkill ? name : [])))];
}
