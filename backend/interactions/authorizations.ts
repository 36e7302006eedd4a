/** What an agent may do only with the person's leave. */
import type { AuthorizationAnswer, AuthorizationRequest } from "../../shared/conversation/index.ts";
import type { ToolContext } from "../agents/tools/tool.ts";
import { DEEDS, type Deed, isGranted, keepGrant, reachOfGrant } from "./grants.ts";
import { askedBy, type Waiting, waitFor } from "./waiting.ts";

/** Pages get none of `subject`, which is what leave would be kept for. */
type Asked = AuthorizationRequest & { readonly subject: string };
export type WaitingAuthorization = Waiting<Asked, Omit<AuthorizationAnswer, "requestId">>;

const REASONS: Record<Deed, string> = {
  overwrite: "这个文件不是智能体在本会话中创建的，修改后无法撤销。",
  "read-outside": "文件内容会发送给模型服务。",
  "list-outside": "其中的文件名会发送给模型服务。",
  "write-outside": "已有的同名文件会被覆盖，且无法撤销。",
  "use-connector": "这个工具可能会修改连接器背后的数据，上述内容会发送给它。",
};

/** Fails unless the person allows it. `path` is absolute, or a connector's tool; people are shown the `context`. */
export async function authorize(asker: ToolContext, deed: Deed, path: string, context = path): Promise<void> {
  const { backend, thread } = asker;
  if (isGranted(backend, thread.id, deed, path)) return;
  await asker.slides.pause();
  const { place, inWords } = await reachOfGrant(backend, deed, path);
  const reason = `${REASONS[deed]}若不止允许一次，授权${inWords}，可在设置的“安全中心”收回。`;
  const request = { ...askedBy(asker), action: DEEDS[deed], reason, context };
  const answer = waitFor(backend.authorizations, { ...request, subject: path }, asker.signal);
  backend.pages.emit("authorization:request", request);
  const { granted, scope } = (await answer) ?? {};
  backend.pages.emit("authorization:response", { requestId: request.requestId, threadId: thread.id });
  asker.signal.throwIfAborted();
  const [subject] = context.split("\n", 1);
  if (!granted)
    throw new Error(`The person refused this for ${subject}. Nothing was done. Do not try to get round it.`);
  if (scope === "once") return;
  keepGrant(backend, scope === "thread" ? thread.id : null, deed, place);
  // Members of a team may have asked for as much at the same time.
  for (const { request: other, settle } of [...backend.authorizations.values()]) {
    if (other.action === DEEDS[deed] && isGranted(backend, other.threadId, deed, other.subject))
      settle({ granted: true, scope: "once" });
  }
}
