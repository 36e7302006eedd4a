/** The files that a person hands over as a skill, before anything is sent. */
import {
  SKILL_DOCUMENT,
  type SkillFilesProblem,
  skillFilePath,
  skillFilesProblem,
} from "../../../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export interface SkillUploadFile {
  /** With "/" between its parts, relative to the skill or to the picked folder. */
  readonly path: string;
  /** As bytes: a skill may hold pictures, too. */
  readonly content: Uint8Array<ArrayBuffer>;
  readonly size: number;
}

export interface SkillValidationIssue {
  readonly kind: SkillFilesProblem;
  readonly message: string;
}

/** Contents aren't looked at, so it can be asked before anything is read. */
export function validateSkillFiles(
  files: readonly Pick<SkillUploadFile, "path" | "size">[],
): SkillValidationIssue | undefined {
  const kind = skillFilesProblem(files);
  if (!kind) return undefined;
  const isFolder = files.some(({ path }) => path.includes("/"));
  return { kind, message: kind === "missingSkill" && isFolder ? t.missingSkillInFolder() : t[kind]() };
}

/** A single document is the skill's, whatever it is called. */
export function pathInSkill(path: string, isOnlyFile: boolean): string {
  return isOnlyFile && /\.(md|markdown|txt)$/i.test(path) ? SKILL_DOCUMENT : skillFilePath(path);
}
