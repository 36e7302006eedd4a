import { SKILL_LIMITS, skillFilePath } from "../../../../../shared/conversation/index.ts";
import { type SkillUploadFile, type SkillValidationIssue, validateSkillFiles } from "./skill-files.ts";
import { t } from "./texts.ts";

export function isSkillArchive(name: string): boolean {
  return /\.(zip|skill)$/i.test(name);
}

/** The files of a packed skill, by their paths. What it would unpack to is checked before anything is unpacked. */
export async function readSkillArchive(archive: Blob): Promise<SkillUploadFile[] | SkillValidationIssue> {
  // All of it comes into memory.
  if (archive.size > SKILL_LIMITS.maxTotalBytes) return { kind: "totalTooLarge", message: t.totalTooLarge() };
  const { inflateEntry, listZip } = await import("../../../../../ooxml/portable.ts");
  const entries = [...listZip(new Uint8Array(await archive.arrayBuffer())).values()]
    .map((entry) => ({ path: skillFilePath(entry.path), size: entry.size, entry }))
    .filter(({ path }) => path)
    .sort((one, other) => one.path.localeCompare(other.path));
  const issue = validateSkillFiles(entries);
  if (issue) return issue;
  return Promise.all(
    entries.map(async ({ path, size, entry }) => ({ path, size, content: await inflateEntry(entry) })),
  );
}
