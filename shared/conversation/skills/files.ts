/** Checks the files of a skill. The page does so before it sends anything, and the backend when it receives them. */
import { MIB, sumOf } from "../../index.ts";

export const SKILL_DOCUMENT = "SKILL.md";

export const SKILL_LIMITS = { maxFiles: 500, maxFileBytes: 10 * MIB, maxTotalBytes: 50 * MIB } as const;

/** Files that systems and tools leave behind in folders. */
const IGNORED =
  /^(\.DS_Store|\._.*|__MACOSX|Thumbs\.db|desktop\.ini|\.git|\.svn|\.idea|\.vscode|node_modules|__pycache__)$/i;

/** The path with "/" between its parts. Empty for a file that doesn't belong to a skill. */
export function skillFilePath(path: string): string {
  const parts = path
    .normalize("NFC")
    .split(/[\\/]/)
    .filter((part) => part !== "" && part !== ".");
  return parts.some((part) => IGNORED.test(part)) ? "" : parts.join("/");
}

/** Finds the skill's document, at the root or in a single folder that holds everything. */
export function locateSkillManifest(paths: readonly string[]): string | undefined {
  const files = paths.map(skillFilePath).filter(Boolean);
  if (files.includes(SKILL_DOCUMENT)) return SKILL_DOCUMENT;
  const [candidate, ...more] = files.filter(
    (path) => path.endsWith(`/${SKILL_DOCUMENT}`) && path.split("/").length === 2,
  );
  if (!candidate || more.length > 0) return undefined;
  const folder = candidate.slice(0, -SKILL_DOCUMENT.length);
  return files.every((path) => path.startsWith(folder)) ? candidate : undefined;
}

export type SkillFilesProblem = "empty" | "tooManyFiles" | "fileTooLarge" | "totalTooLarge" | "missingSkill";

export function skillFilesProblem(
  files: readonly { readonly path: string; readonly size: number }[],
): SkillFilesProblem | undefined {
  if (files.length === 0) return "empty";
  if (files.length > SKILL_LIMITS.maxFiles) return "tooManyFiles";
  if (files.some(({ size }) => size > SKILL_LIMITS.maxFileBytes)) return "fileTooLarge";
  if (sumOf(files.map(({ size }) => size)) > SKILL_LIMITS.maxTotalBytes) return "totalTooLarge";
  return locateSkillManifest(files.map(({ path }) => path)) ? undefined : "missingSkill";
}
