/** Adds and removes the person's own skills. A folder is either added completely or not at all. */
import { randomUUID } from "node:crypto";
import { lstat, mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { rename } from "@quorvel/service-host/held-files";
import { unlessMissing } from "../../machine/index.ts";
import {
  locateSkillManifest,
  SKILL_DOCUMENT,
  type Skill,
  skillFilePath,
  skillFilesProblem,
} from "../../shared/conversation/index.ts";
import { AsyncMutex, compact, decodeText } from "../../shared/index.ts";
import { type Backend, logFailure, refuse } from "../base/index.ts";
import { safeFileName } from "../files/index.ts";
import { DRAFT_PREFIX, REPLACED_PREFIX, readOwnSkill, removeDraft, skillsFolder } from "./own-skills.ts";
import { enableSkill, findSkill } from "./skills.ts";

interface GivenFile {
  readonly path: string;
  readonly size: number;
  readonly file: Blob;
}

/** Makes one change at a time, so that two skills can't take the same free name. */
const changing = new AsyncMutex();

export async function installSkill(
  backend: Backend,
  { name, replace }: { readonly name: string; readonly replace: boolean },
  files: Readonly<Record<string, Blob>>,
): Promise<Skill> {
  if (safeFileName(name) !== name) refuse("SKILL_FILES_INVALID");
  const given = acceptable(files);
  const document = await given.find(({ path }) => path === SKILL_DOCUMENT)?.file.arrayBuffer();
  if (!document || !decodeText(new Uint8Array(document))) refuse("SKILL_FILES_INVALID");
  return changing.run(async () => {
    const folder = skillsFolder(backend.settings);
    const existing = findSkill(backend, name);
    if (!replace && existing) {
      const { displayName, source, author } = existing;
      refuse("SKILL_EXISTS", { sameName: compact({ displayName, source, author }) });
    }
    // Somebody has added this folder manually since the start.
    if (!replace && (await unlessMissing(lstat(join(folder, name)))))
      refuse("SKILL_EXISTS", { sameName: { displayName: name, source: "local" } });
    const draft = join(folder, DRAFT_PREFIX + randomUUID());
    try {
      for (const { path, file } of given) {
        await mkdir(dirname(join(draft, path)), { recursive: true });
        await writeFile(join(draft, path), Buffer.from(await file.arrayBuffer()), { flag: "wx" });
      }
      await setAside(backend, existing?.name ?? name, () => rename(draft, join(folder, name)));
    } finally {
      await removeDraft(draft);
    }
    const skill = (await readOwnSkill(backend.settings, name)) ?? refuse("INTERNAL");
    backend.ownSkills.set(name, skill);
    return enableSkill(backend, name, true);
  });
}

export function deleteSkill(backend: Backend, given: string): Promise<void> {
  return changing.run(async () => {
    const { name } = findSkill(backend, given) ?? refuse("SKILL_NOT_FOUND");
    if (!backend.ownSkills.has(name)) refuse("SKILL_BUILT_IN");
    await setAside(backend, name);
    // If there is a built-in skill with the same name, that is available again.
    if (findSkill(backend, name)) enableSkill(backend, name, true);
  });
}

/** The files by their paths in the skill. Throws if they are no skill, or if a path is outside of its folder. */
function acceptable(files: Readonly<Record<string, Blob>>): GivenFile[] {
  const given = Object.entries(files)
    .map(([path, file]) => ({ path: skillFilePath(path), size: file.size, file, isAbsolute: /^[\\/]/.test(path) }))
    .filter(({ path }) => path);
  const manifest = locateSkillManifest(given.map(({ path }) => path));
  if (!manifest || skillFilesProblem(given)) return refuse("SKILL_FILES_INVALID");
  const taken = new Set<string>();
  for (const { path, isAbsolute } of given) {
    // This also refuses "..", drives and device names.
    const isSafe = !isAbsolute && path.split("/").every((part) => safeFileName(part) === part);
    if (!isSafe || taken.has(path.toLowerCase())) refuse("SKILL_FILES_INVALID");
    taken.add(path.toLowerCase());
  }
  const isBelowFile = ({ path }: GivenFile) =>
    path.split("/").some((_, at, parts) => at > 0 && taken.has(parts.slice(0, at).join("/").toLowerCase()));
  if (given.some(isBelowFile)) refuse("SKILL_FILES_INVALID");
  const root = manifest.length - SKILL_DOCUMENT.length;
  return given.map(({ path, size, file }) => ({ path: path.slice(root), size, file }));
}

/**
 * Moves the own skill with this name to another place, if there is one. If adding the new one fails, the old one is
 * restored.
 */
async function setAside(backend: Backend, name: string, putInPlace?: () => Promise<void>): Promise<void> {
  const folder = skillsFolder(backend.settings);
  const place = join(folder, name);
  const waste = join(folder, DRAFT_PREFIX + randomUUID());
  // If the program ends before the new skill is in place, the next start restores the old one from here.
  const aside = putInPlace ? join(folder, REPLACED_PREFIX + name) : waste;
  if (putInPlace) await removeDraft(aside);
  const wasThere = await unlessMissing(rename(place, aside).then(() => true));
  try {
    await putInPlace?.();
  } catch (error) {
    if (wasThere) await rename(aside, place);
    throw error;
  }
  backend.ownSkills.delete(name);
  if (wasThere && aside !== waste)
    await rename(aside, waste).catch((error) => logFailure("removing a replaced skill", error));
  await removeDraft(waste);
}
