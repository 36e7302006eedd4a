/** A code is good once, but its callback may reach the page more often: each is exchanged at most once. */
import {
  type LoginAnswer,
  LoginAnswerSchema,
  type LoginCallback,
  routePath,
} from "../../../shared/conversation/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { apiFetch, useIdentity } from "../backend-access/index.ts";
import { checkSession, enterAs, useLoggedOut } from "./login-state.ts";
import { t } from "./texts.ts";

const CACHE_PREFIX = "quorvel-login-callback:";

const running = new Map<string, Promise<LoginAnswer>>();

const masked = (secret: string | undefined) => secret && "***";

async function post(parameters: LoginCallback, body: string): Promise<LoginAnswer> {
  console.info("前端发送登录回调请求", {
    ...parameters,
    code: masked(parameters.code),
    state: masked(parameters.state),
  });
  const response = await apiFetch(routePath("loginCallback"), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body,
    suppressAuthRedirect: true,
  });
  const answer = LoginAnswerSchema.parse(await response.json());
  const { sessionId, ...told } = answer;
  console.info("前端收到登录回调响应", {
    ok: response.ok,
    status: response.status,
    ...told,
    hasSessionId: Boolean(sessionId),
  });
  if (answer.success) {
    useIdentity.setState({ token: sessionId });
    // A mark, and not the answer: that holds the session's token.
    sessionStorage.setItem(CACHE_PREFIX + body, "done");
  }
  return answer;
}

async function exchangeLoginCallback(parameters: LoginCallback): Promise<LoginAnswer> {
  const key = JSON.stringify(parameters);
  if (sessionStorage.getItem(CACHE_PREFIX + key)) {
    // Its key holds the code.
    console.info("前端读取回调缓存", { success: true });
    return { success: true };
  }
  return getOrCreate(running, key, () => post(parameters, key).finally(() => running.delete(key)));
}

/** Gives the sentence that says why it didn't work, or nothing. */
export async function signIn(obtain: () => LoginCallback | Promise<LoginCallback>): Promise<string | undefined> {
  try {
    const answer = await exchangeLoginCallback(await obtain());
    if (answer.success && answer.userId) enterAs(answer.userId, answer.userName);
    // A spent link takes nothing from someone who is signed in anyway.
    else if ((await checkSession()) !== "authenticated") return answer.message ?? t.failed();
    useLoggedOut.setState(false);
    return undefined;
  } catch (error) {
    console.warn("[login] failed", error);
    return t.failed();
  }
}
