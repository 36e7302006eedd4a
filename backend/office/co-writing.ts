/** Starts a thread that works on the copy of one presentation. */
import { join, parse } from "node:path";
import type { CoWritingThread, DocumentCopySource, Thread } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { copyUnderFreeName, extensionOf } from "../files/index.ts";
import { allThreads, changeThread, createThread, purgeThread, saveMessage, titleFrom } from "../threads/index.ts";
import { bindCopy, reachSource } from "./copies.ts";

/**
 * Begins the work, and returns its thread. `obtainSource` isn't called if a repeated request already has its thread.
 */
export function beginCoWriting(
  backend: Backend,
  requestId: string,
  obtainSource: () => Promise<DocumentCopySource>,
): Promise<CoWritingThread> {
  return backend.copying.run(async () => {
    const known = allThreads(backend).find(({ origin, coWriting }) => origin && coWriting?.requestId === requestId);
    return answerFor(known ?? (await createAround(backend, requestId, await obtainSource())));
  });
}

async function createAround(backend: Backend, requestId: string, source: DocumentCopySource): Promise<Thread> {
  const { path, status } = await reachSource(backend, source);
  if (extensionOf(path) !== "pptx") refuse("NOT_A_PRESENTATION");
  if (status.size === 0) refuse("EMPTY_FILE");
  const created = createThread(backend, {});
  try {
    await bindCopy(backend, created.id, { requestId, source, copyPath: await copyUnderFreeName(created, path) });
  } catch (error) {
    purgeThread(backend, created.id);
    throw error;
  }
  return backend.store.transaction(() => {
    const thread = changeThread(backend, created.id, { origin: "ai-co-writing", title: titleFrom(parse(path).name) });
    const { messageId: id, copy } = answerFor(thread);
    const timestamp = Date.now();
    const extra = { coWritingRequestId: requestId, sendFileReady: { events: [{ id, timestamp, paths: [copy.path] }] } };
    saveMessage(backend.store, thread.id, { id, type: "user", content: "", timestamp, extra });
    return thread;
  });
}

function answerFor(thread: Thread): CoWritingThread {
  const { id, projectPath, coWriting } = thread;
  const path = join(projectPath, coWriting?.copyPath ?? refuse("COPY_MISSING"));
  return { threadId: id, thread, copy: { path }, messageId: `co-writing:${id}` };
}
