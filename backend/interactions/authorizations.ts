/** Asks the person for permission before an agent does certain things. */
import type { AuthorizationAnswer, AuthorizationRequest } from "../../shared/conversation/index.ts";
import type { Backend } from "../base/index.ts";
import { keepGrant, PERMISSIONS, type Permission, reachOfGrant } from "./grants.ts";
import { standingAnswer } from "./standing-answer.ts";
import { type Asker, newRequestFrom, type Waiting, waitFor } from "./waiting.ts";

declare module "../base/state.ts" {
  interface Backend {
    /** The requests that are waiting, by id. */
    readonly authorizations: Map<string, WaitingAuthorization>;
  }
}

interface Asked extends AuthorizationRequest {
  /** Tells whether the person still has to be asked. This field isn't sent to pages. */
  readonly isOpen: () => boolean;
}
type WaitingAuthorization = Waiting<Asked, Omit<AuthorizationAnswer, "requestId">>;

const REASONS: Record<Permission, string> = {
  overwrite: "这个文件不是助手在本会话中创建的，修改后无法撤销。",
  "read-outside": "文件内容会发送给模型服务。",
  "list-outside": "其中的文件名会发送给模型服务。",
  "write-outside": "已有的同名文件会被覆盖，且无法撤销。",
  "use-connector": "这个工具可能会修改连接器背后的数据，上述内容会发送给它。",
  "load-from-web": "这个网址会发送给该网站，其中可能带有会话或文件中的内容。",
  schedule: "到了时间，助手会把上述内容当作你的要求去做。",
  unschedule: "这个任务以后不会再自动运行。",
};

/** The person, or one of their permanent decisions, doesn't allow something. */
export class NotAllowed extends Error {}

/**
 * Asks for a permission, and throws if the person refuses. `path` is absolute, or stands for a connector's tool. People
 * are shown the `context`.
 */
export async function authorize(asker: Asker, permission: Permission, path: string, context = path): Promise<void> {
  const { backend, thread, decisions } = asker;
  const [subject] = context.split("\n", 1);
  const question = JSON.stringify([permission, path, context]);
  const standing = () => {
    const answer = standingAnswer(backend, thread.id, permission, path);
    return answer === "ask" ? (decisions.get(question) ?? answer) : answer;
  };
  const refusal = `The person refused this for ${subject}. Nothing was done. Do not try to get round it.`;
  const answer = standing();
  if (answer === "allowed") return;
  if (answer === "forbidden")
    throw new NotAllowed(`The person's security settings forbid this for ${subject}. Do not try to get round it.`);
  if (answer === "refused") throw new NotAllowed(refusal);

  await asker.slides.pause();
  const { place, inWords } = await reachOfGrant(backend, permission, path);
  const reason = `${REASONS[permission]}若不止允许一次，授权${inWords}，可在设置的“安全中心”收回。`;
  const request = { ...newRequestFrom(asker), action: PERMISSIONS[permission], reason, context };
  const answered = waitFor(backend.authorizations, { ...request, isOpen: () => standing() === "ask" }, asker.signal);
  backend.pages.emit("authorization:request", request);
  const decision = await answered;
  backend.pages.emit("authorization:response", { requestId: request.requestId, threadId: thread.id });
  asker.signal.throwIfAborted();
  if (!decision) return authorize(asker, permission, path, context);
  const { granted, scope } = decision;
  if (!granted) decisions.set(question, "refused");
  else if (scope !== "once") keepGrant(backend, scope === "thread" ? thread.id : null, permission, place);
  // The answer is remembered, since a file is read and written in several steps. For a connector's tool, each call is a
  // separate action.
  else if (permission !== "use-connector") decisions.set(question, "allowed");
  withdrawSettled(backend);
  if (!granted) throw new NotAllowed(refusal);
}

/** Answers waiting requests that the person's latest decision settles as well, such as those of other team members. */
export function withdrawSettled({ authorizations }: Backend): void {
  for (const { request, settle } of [...authorizations.values()]) if (!request.isOpen()) settle(undefined);
}
