/** Reads the files that a person picks or drops for a new skill. If that fails, the dialog stays as it was. */
import { SKILL_LIMITS, skillFilePath } from "../../../../../shared/conversation/index.ts";
import { pathInSkill, type SkillUploadFile, type SkillValidationIssue, validateSkillFiles } from "./skill-files.ts";
import { t } from "./texts.ts";

export type ImportMethod = "file" | "folder" | "archive";

export interface PickedFile {
  readonly file: File;
  /** The path relative to the picked folder, if a folder was picked. */
  readonly path: string;
}

interface SkillUploadContext {
  readonly showToast: (tone: "error", text: string) => void;
  readonly syncUploadState: (files: readonly SkillUploadFile[], pickedName: string) => void;
  readonly setImportMethod: (method: ImportMethod) => void;
}

export async function importSelectedSkillFiles(
  picked: readonly PickedFile[],
  method: "file" | "folder",
  context: SkillUploadContext,
): Promise<void> {
  const refuse = (text: string) => context.showToast("error", text);
  const archives = method === "file" ? picked.filter(({ file }) => isSkillArchive(file.name)) : [];
  const [archive] = archives;
  if (archives.length > 1) return refuse(t.severalArchives());
  if (archive && picked.length > 1) return refuse(t.mixedArchive());
  if (archive) return importSkillArchive(archive.file, context);

  const isOnlyFile = method === "file" && picked.length === 1;
  const files = picked
    .map(({ file, path }) => ({ path: pathInSkill(path, isOnlyFile), size: file.size, file }))
    .filter(({ path }) => path);
  const issue = validateSkillFiles(files);
  if (issue) return refuse(issue.message);
  const read: SkillUploadFile[] = [];
  for (const { path, size, file } of files) {
    try {
      read.push({ path, size, content: new Uint8Array(await file.arrayBuffer()) });
    } catch {
      return refuse(t.unreadable({ path }));
    }
  }
  context.setImportMethod(method);
  context.syncUploadState(read, isOnlyFile ? (picked[0]?.file.name ?? "") : "");
}

async function importSkillArchive(archive: File, context: SkillUploadContext): Promise<void> {
  const read = await readSkillArchive(archive).catch(() => undefined);
  if (!read) return context.showToast("error", t.badArchive());
  if (!Array.isArray(read)) return context.showToast("error", read.message);
  context.setImportMethod("archive");
  context.syncUploadState(read, archive.name);
}

/** Lists the dropped files, including those in folders. Listing stops early when there are too many for a skill. */
export async function droppedFiles(items: DataTransferItemList): Promise<{ files: PickedFile[]; hasFolder: boolean }> {
  // The list is emptied as soon as this task has ended, so it is read before anything is awaited.
  const entries = [...items].flatMap((item) => item.webkitGetAsEntry() ?? []);
  const files: PickedFile[] = [];
  for (const entry of entries) await addFilesBelow(entry, files);
  return { files, hasFolder: entries.some(({ isDirectory }) => isDirectory) };
}

async function addFilesBelow(entry: FileSystemEntry, files: PickedFile[]): Promise<void> {
  if (!skillFilePath(entry.fullPath) || files.length > SKILL_LIMITS.maxFiles) return;
  if (isFile(entry)) {
    const file = await new Promise<File>((resolve, reject) => entry.file(resolve, reject));
    files.push({ file, path: entry.fullPath.replace(/^\//, "") });
  }
  if (!isFolder(entry)) return;
  const reader = entry.createReader();
  const read = () => new Promise<FileSystemEntry[]>((resolve, reject) => reader.readEntries(resolve, reject));
  // The browser lists up to a hundred entries per call.
  for (let some = await read(); some.length > 0 && files.length <= SKILL_LIMITS.maxFiles; some = await read())
    for (const one of some) await addFilesBelow(one, files);
}

const isFile = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile;
const isFolder = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;

function isSkillArchive(name: string): boolean {
  return /\.(zip|skill)$/i.test(name);
}

/** Unpacks a skill's archive. Its unpacked size is checked before that. */
async function readSkillArchive(archive: Blob): Promise<SkillUploadFile[] | SkillValidationIssue> {
  // The archive is read into memory as a whole.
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
