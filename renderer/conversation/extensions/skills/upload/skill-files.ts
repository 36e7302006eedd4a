/** The files of a new skill, before they are sent. */
import {
  SKILL_DOCUMENT,
  type SkillFilesProblem,
  skillFilePath,
  skillFilesProblem,
} from "../../../../../shared/conversation/index.ts";
import { t } from "./texts.ts";

export interface SkillUploadFile {
  /** The path with "/" on every system, relative to the skill or to the picked folder. */
  readonly path: string;
  /** The contents as bytes, since skills can also contain pictures. */
  readonly content: Uint8Array<ArrayBuffer>;
  readonly size: number;
}

export interface SkillValidationIssue {
  readonly kind: SkillFilesProblem;
  readonly message: string;
}

/** Checks names and sizes only, so that it can be called before any file is read. */
export function validateSkillFiles(
  files: readonly Pick<SkillUploadFile, "path" | "size">[],
): SkillValidationIssue | undefined {
  const kind = skillFilesProblem(files);
  if (!kind) return undefined;
  const isFolder = files.some(({ path }) => path.includes("/"));
  return { kind, message: kind === "missingSkill" && isFolder ? t.missingSkillInFolder() : t[kind]() };
}

/** The path of a file within the skill. A single file is always the skill's document, whatever its name is. */
export function pathInSkill(path: string, isOnlyFile: boolean): string {
  return isOnlyFile && /\.(md|markdown|txt)$/i.test(path) ? SKILL_DOCUMENT : skillFilePath(path);
}
