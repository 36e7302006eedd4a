/** What an agent may do only with the person's leave, and the leave that they have given for longer than once. */
import { dirname } from "node:path";
import type { AuthorizationAnswer, AuthorizationRequest } from "../../shared/conversation/index.ts";
import type { ToolContext } from "../agents/tools/tool.ts";
import { liesIn } from "../files/paths.ts";
import type { Backend } from "../state.ts";
import { askedBy, type Waiting, waitFor } from "./waiting.ts";

export type WaitingAuthorization = Waiting<AuthorizationRequest, Omit<AuthorizationAnswer, "requestId">>;

const FOR_THE_FOLDER = "若不止允许一次，授权适用于它所在的文件夹及其子文件夹。";

const DEEDS = {
  overwrite: { action: "修改已有文件", reason: "这个文件不是智能体在本会话中创建的，修改后无法撤销。" },
  "read-outside": { action: "读取工作目录之外的文件", reason: `文件内容会发送给模型服务。${FOR_THE_FOLDER}` },
  "list-outside": { action: "查看工作目录之外的文件夹", reason: "其中的文件名会发送给模型服务。" },
  "write-outside": {
    action: "写入工作目录之外的文件",
    reason: `已有的同名文件会被覆盖，且无法撤销。${FOR_THE_FOLDER}`,
  },
};
export type Deed = keyof typeof DEEDS;

/** Fails unless the person allows it. `path` is absolute. */
export async function authorize(asker: ToolContext, deed: Deed, path: string): Promise<void> {
  const { backend, thread } = asker;
  if (isGranted(backend, thread.id, deed, path)) return;
  await asker.slides.pause();
  const request = { ...askedBy(asker), ...DEEDS[deed], context: path };
  const answer = waitFor(backend.authorizations, request, asker.signal);
  backend.pages.emit("authorization:request", request);
  const { granted, scope } = (await answer) ?? {};
  backend.pages.emit("authorization:response", { requestId: request.requestId, threadId: thread.id });
  asker.signal.throwIfAborted();
  if (!granted) throw new Error(`The person refused this for ${path}. Nothing was done. Do not try to get round it.`);
  if (scope === "once") return;
  // Leave to overwrite is about project folders, of which each thread has another.
  const folder = deed === "overwrite" ? "" : deed === "list-outside" ? path : dirname(path);
  backend.store.run("INSERT INTO grants VALUES (?, ?, ?)", scope === "thread" ? thread.id : null, deed, folder);
}

function isGranted({ store }: Backend, threadId: string, deed: Deed, path: string): boolean {
  return store
    .values("SELECT folder FROM grants WHERE deed = ? AND (thread_id IS NULL OR thread_id = ?)", deed, threadId)
    .some((folder) => folder === "" || liesIn(String(folder), path));
}
