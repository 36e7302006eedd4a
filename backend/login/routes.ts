import { userInfo } from "node:os";
import { deleteCookie, setCookie } from "hono/cookie";
import { SESSION_COOKIE } from "../../shared/conversation/index.ts";
import type { Handlers } from "../base/index.ts";
import { sessionOf, sessionsOf } from "./credentials.ts";
import { endSession, LOCAL_USER_ID, openSession, SESSION_LIFETIME_SECONDS } from "./sessions.ts";

const COOKIE = { path: "/", secure: true, httpOnly: true, sameSite: "Strict" } as const;

export const LOGIN_ROUTES = {
  loginState: (backend, _, http) =>
    sessionOf(backend, http.req.header())
      ? { islogin: true, isskip: false, canCreateModel: true, ...localUser() }
      : { islogin: false },

  loginCode: ({ loginCodes }) => loginCodes.issue(),

  loginCallback(backend, { body }, http) {
    if (!backend.loginCodes.redeem(body)) {
      http.status(400);
      return { success: false, error: "LOGIN_CODE_EXPIRED", message: "登录链接已失效，请重新登录。" };
    }
    const sessionId = openSession(backend);
    setCookie(http, SESSION_COOKIE, sessionId, { ...COOKIE, maxAge: SESSION_LIFETIME_SECONDS });
    return { success: true, ...localUser(), sessionId, redirectTo: "/" };
  },

  logout(backend, _, http) {
    for (const session of sessionsOf(backend, http.req.header())) endSession(backend, session);
    deleteCookie(http, SESSION_COOKIE, COOKIE);
    return {};
  },
} satisfies Partial<Handlers>;

/** The only account: the user who is logged in to this computer. */
function localUser(): { userId: string; userName: string } {
  try {
    return { userId: LOCAL_USER_ID, userName: userInfo().username };
  } catch {
    // The system has no name for this user.
    return { userId: LOCAL_USER_ID, userName: "本机用户" };
  }
}
