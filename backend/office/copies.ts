/** Gives a thread its own copies of presentations and workbooks, so that the person's files stay as they were. */
import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { sha256 } from "../../machine/index.ts";
import type { CopyAnswer, DocumentCopyBinding, DocumentCopySource, Thread } from "../../shared/conversation/index.ts";
import { isOneOf } from "../../shared/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { copyToInput, extensionOf, type Input, placeUpload, reachFile } from "../files/index.ts";
import { changeThread, threadById } from "../threads/index.ts";

const DOCUMENT_TYPES = ["pptx", "xlsx"] as const;

/** Brings a message's attachments into the project. */
export async function attach(
  backend: Backend,
  threadId: string,
  uploads: readonly { url: string }[],
): Promise<Input[]> {
  const inputs: Input[] = [];
  for (const { url } of uploads) {
    inputs.push(await backend.copying.run(() => attachOne(backend, threadId, url, randomUUID())));
  }
  return inputs;
}

export function copyAttachment(
  backend: Backend,
  threadId: string,
  url: string,
  requestId: string,
): Promise<CopyAnswer> {
  return backend.copying.run(async () => {
    if (!isOneOf(extensionOf(url), DOCUMENT_TYPES)) refuse("NOT_COPYABLE");
    const known = copyOf(threadById(backend, threadId), url);
    if (!known) await attachOne(backend, threadId, url, requestId);
    const thread = threadById(backend, threadId);
    return copyAnswer(thread, copyOf(thread, url) ?? refuse("NOT_COPYABLE"), known !== undefined);
  });
}

export function restoreCopy(backend: Backend, threadId: string, requestId: string): Promise<CopyAnswer> {
  return backend.copying.run(async () => {
    const thread = threadById(backend, threadId);
    const binding = thread.coWritingCopies?.find((copy) => copy.requestId === requestId) ?? refuse("NOT_FOUND");
    if (!existsSync(join(thread.projectPath, binding.copyPath))) {
      const { path } = await reachSource(backend, binding.source);
      if (sha256(await readFile(path)) !== binding.sourceFingerprint) refuse("SOURCE_CHANGED");
      await copyToInput(thread, path, binding.copyPath);
    }
    return copyAnswer(thread, binding, true);
  });
}

export function reachSource(backend: Backend, source: DocumentCopySource) {
  const projectPath = source.kind === "artifact" ? threadById(backend, source.threadId).projectPath : undefined;
  return reachFile(backend, { path: source.path, projectPath });
}

/** Creates the thread's copy of a file. Does nothing if no editor supports the file. */
export async function bindCopy(
  backend: Backend,
  threadId: string,
  copy: Pick<DocumentCopyBinding, "requestId" | "copyPath" | "source">,
): Promise<void> {
  const documentType = extensionOf(copy.copyPath);
  if (!isOneOf(documentType, DOCUMENT_TYPES)) return;
  const sourceFingerprint = sha256(await readFile(join(threadById(backend, threadId).projectPath, copy.copyPath)));
  // The name of a deleted copy can be used again.
  const others = (threadById(backend, threadId).coWritingCopies ?? []).filter(
    ({ copyPath }) => copyPath !== copy.copyPath,
  );
  const coWritingCopies = [...others, { ...copy, documentType, sourceFingerprint, status: "ready" } as const];
  changeThread(backend, threadId, { coWritingCopies, coWriting: coWritingCopies[0] });
}

async function attachOne(backend: Backend, threadId: string, url: string, requestId: string): Promise<Input> {
  const thread = threadById(backend, threadId);
  const input = await placeUpload(backend, thread, url);
  if (!copyOf(thread, url))
    await bindCopy(backend, threadId, { requestId, copyPath: input.path, source: { kind: "upload", path: url } });
  return input;
}

function copyOf({ coWritingCopies = [] }: Thread, url: string): DocumentCopyBinding | undefined {
  return coWritingCopies.find(({ source }) => source.path === url);
}

async function copyAnswer(thread: Thread, binding: DocumentCopyBinding, reused: boolean): Promise<CopyAnswer> {
  const { requestId, copyPath: copyRelativePath } = binding;
  const copyPath = join(thread.projectPath, copyRelativePath);
  const { size } = await stat(copyPath).catch(() => refuse("COPY_MISSING"));
  return {
    threadId: thread.id,
    requestId,
    binding,
    copyRelativePath,
    copyPath,
    fileName: basename(copyPath),
    size,
    reused,
  };
}
