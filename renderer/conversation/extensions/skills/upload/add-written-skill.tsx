/** A skill that an agent has written is added from the card of its document, with all that lies beside that. */
import { useState } from "react";
import { SKILL_DOCUMENT, SKILL_LIMITS } from "../../../../../shared/conversation/index.ts";
import { fileNameOf, folderOf, isSamePath } from "../../../../../shared/index.ts";
import { Button, showDialog, toast } from "../../../../ui-kit/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { pathInSkill, type SkillUploadFile, validateSkillFiles } from "./skill-files.ts";
import { t } from "./texts.ts";
import { UploadSkillModal } from "./upload-dialog.tsx";

interface WrittenSkill {
  /** Of its document. */
  readonly path: string;
  readonly projectPath: string | undefined;
}

const isSkillDocument = (path: string) => fileNameOf(path) === SKILL_DOCUMENT;

/** With the folder that their places in the skill are named from. */
async function findFiles({ path, projectPath = "" }: WrittenSkill) {
  const folder = folderOf(path);
  // Results of every kind lie there, so the document stands alone.
  if (isSamePath(folder, projectPath) || isSamePath(folder, `${projectPath}/output`))
    return { from: folder, paths: [path] };
  const { entries } = await callBackend("listFiles", { query: { path: folder } });
  const paths = entries.flatMap((entry) => (entry.isDirectory ? [] : entry.path));
  // They are listed by their real paths, the nearest first. A skill without a name of its own has its folder's.
  return { from: folderOf(folderOf(paths.find(isSkillDocument) ?? path)), paths };
}

async function read(skill: WrittenSkill): Promise<SkillUploadFile[]> {
  const { from, paths } = await findFiles(skill);
  const files: SkillUploadFile[] = [];
  for (const path of paths) {
    const inSkill = pathInSkill(path.slice(from.length), false);
    if (!inSkill) continue;
    // Of a folder that is far too large for a skill, a part is enough to say so.
    if (files.length > SKILL_LIMITS.maxFiles) break;
    const { contentBase64 } = await callBackend("readBytes", { body: { path, projectPath: skill.projectPath } });
    const content = Uint8Array.from(atob(contentBase64), (one) => one.charCodeAt(0));
    files.push({ path: inSkill, size: content.length, content });
  }
  return files;
}

export function AddWrittenSkill({ className, ...skill }: WrittenSkill & { readonly className?: string | undefined }) {
  const [isReading, setReading] = useState(false);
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
  return (
    <Button variant="link" className={className} loading={isReading} onClick={add}>
      {t.addWritten()}
    </Button>
  );
}
