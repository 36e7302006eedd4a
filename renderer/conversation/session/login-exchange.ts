/**
 * Exchanges the code of a login for a session. Each code is valid only once, but the page may receive it several times.
 */
import {
  type LoginAnswer,
  LoginAnswerSchema,
  type LoginCallback,
  routePath,
} from "../../../shared/conversation/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { apiFetch, useIdentity } from "../backend-access/index.ts";
import { adoptSession, checkSession, useLoggedOut } from "./login-state.ts";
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
    // Only a mark is stored, because the answer contains the session's token.
    sessionStorage.setItem(CACHE_PREFIX + body, "done");
  }
  return answer;
}

async function exchangeLoginCallback(parameters: LoginCallback): Promise<LoginAnswer> {
  const key = JSON.stringify(parameters);
  if (sessionStorage.getItem(CACHE_PREFIX + key)) {
    // The key isn't logged, because it contains the code.
    console.info("前端读取回调缓存", { success: true });
    return { success: true };
  }
  return getOrCreate(running, key, () => post(parameters, key).finally(() => running.delete(key)));
}

/** Signs the person in. Returns a message if that has failed. */
export async function signIn(obtain: () => LoginCallback | Promise<LoginCallback>): Promise<string | undefined> {
  try {
    const answer = await exchangeLoginCallback(await obtain());
    if (answer.success && answer.userId) adoptSession(answer.userId, answer.userName);
    // A used link doesn't matter to somebody who is signed in already.
    else if ((await checkSession()) !== "authenticated") return answer.message ?? t.failed();
    useLoggedOut.setState(false);
    return undefined;
  } catch (error) {
    console.warn("[login] failed", error);
    return t.failed();
  }
}
