/**
 * Lets the person add a skill that an agent has written, from the card of its document. The files beside the document
 * are added with it.
 */
import { type ReactNode, useEffect, useState } from "react";
import { SKILL_DOCUMENT, SKILL_LIMITS, type Skill } from "../../../../../shared/conversation/index.ts";
import { fileNameOf, folderOf, isSamePath } from "../../../../../shared/index.ts";
import { Button, showDialog, toast } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { filesOf } from "../file-links.ts";
import { skillCatalogue } from "../skill-store.ts";
import { pathInSkill, type SkillUploadFile, validateSkillFiles } from "./skill-files.ts";
import { t } from "./texts.ts";
import { prepare, UploadSkillModal } from "./upload-dialog.tsx";

interface WrittenSkill {
  /** The path of the skill's document. */
  readonly path: string;
  readonly projectPath: string | undefined;
}

const isSkillDocument = (path: string) => fileNameOf(path) === SKILL_DOCUMENT;

/** Finds the skill's files, and the folder to which their paths in the skill are relative. */
async function findFiles({ path, projectPath = "" }: WrittenSkill) {
  const folder = folderOf(path);
  // These folders contain all kinds of results, so only the document itself belongs to the skill.
  if (isSamePath(folder, projectPath) || isSamePath(folder, `${projectPath}/output`))
    return { from: folder, paths: [path] };
  const { entries } = await callBackend("listFiles", { query: { path: folder } });
  const paths = entries.flatMap((entry) => (entry.isDirectory ? [] : entry.path));
  // Files are listed by their real paths, those in upper folders first. The paths include the skill's folder, whose
  // name is that of the skill if it has no other.
  return { from: folderOf(folderOf(paths.find(isSkillDocument) ?? path)), paths };
}

async function read(skill: WrittenSkill): Promise<SkillUploadFile[]> {
  const { from, paths } = await findFiles(skill);
  const files: SkillUploadFile[] = [];
  for (const path of paths) {
    const inSkill = pathInSkill(path.slice(from.length), false);
    if (!inSkill) continue;
    // Reading can stop here: the files read so far are enough to report that the folder is too large.
    if (files.length > SKILL_LIMITS.maxFiles) break;
    const { contentBase64 } = await callBackend("readBytes", { body: { path, projectPath: skill.projectPath } });
    const content = Uint8Array.from(atob(contentBase64), (one) => one.charCodeAt(0));
    files.push({ path: inSkill, size: content.length, content });
  }
  return files;
}

/**
 * Whether the person has this skill already, with the same files. If the agent has changed it since, it can be added
 * again.
 */
async function isAdded(written: WrittenSkill, skills: readonly Skill[]): Promise<boolean> {
  if (!skills.some(({ source }) => source === "local")) return false;
  const files = await read(written);
  const { name } = prepare(files, "");
  if (!skills.some((skill) => skill.name === name && skill.source === "local")) return false;
  const [detail, { content }] = await Promise.all([
    callBackend("skillDetail", { query: { name } }),
    callBackend("skillFile", { query: { name, path: SKILL_DOCUMENT } }),
  ]);
  const document = files.find(({ path }) => isSkillDocument(path));
  const from = document?.path.slice(0, -SKILL_DOCUMENT.length).length ?? 0;
  const listed = (all: readonly { readonly path: string; readonly size: number }[]) =>
    all
      .map(({ path, size }) => `${path} ${size}`)
      .sort()
      .join("\n");
  return (
    new TextDecoder().decode(document?.content) === content &&
    listed(filesOf(detail.files)) === listed(files.map(({ path, size }) => ({ path: path.slice(from), size })))
  );
}

interface AddWrittenSkillProps extends WrittenSkill {
  readonly className?: string | undefined;
  /** Takes the place of the button after the skill was added. */
  readonly children: ReactNode;
}

export function AddWrittenSkill({ className, children, ...skill }: AddWrittenSkillProps) {
  const { path, projectPath } = skill;
  const [isReading, setReading] = useState(false);
  const [isThere, setThere] = useState(false);
  const skills = skillCatalogue.useCatalogue((catalogue) => catalogue.skills);
  useEffect(skillCatalogue.follow, []);
  useEffect(() => {
    let isCurrent = true;
    const note = (found: boolean) => isCurrent && setThere(found);
    isAdded({ path, projectPath }, skills).then(note, () => note(false));
    return () => {
      isCurrent = false;
    };
  }, [path, projectPath, skills]);
  async function add() {
    setReading(true);
    try {
      const files = await read(skill);
      const issue = validateSkillFiles(files);
      if (issue) toast(issue.message, { tone: "error" });
      else void showDialog((close) => <UploadSkillModal given={files} onClose={close} />);
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.installFailed() });
    }
    setReading(false);
  }
  if (isThere) return children;
  return (
    <Button variant="link" className={className} loading={isReading} onClick={add}>
      {t.addWritten()}
    </Button>
  );
}
