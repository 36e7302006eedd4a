import { z } from "zod";
import { create } from "zustand";
import type { WebResumeOutcome } from "../../../shared/desktop/index.ts";
import { errorCode } from "../../../shared/index.ts";
import { callBackend, useIdentity } from "../backend-access/index.ts";
import { navigateTo, PATHS, storedState } from "../base/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";

const TIMEOUT_MS = 8000;

/** The result of asking for the session. "deferred" means that the backend couldn't answer. */
export type LoginProbeOutcome = Exclude<WebResumeOutcome, "failed">;

export const useLoginState = create<LoginProbeOutcome | "unknown">(() => "unknown");

/** Whether the person has logged out. Otherwise the desktop signs them in automatically. */
export const useLoggedOut = storedState("quorvel-logged-out", z.boolean(), false);

async function probeLoginState(): Promise<LoginProbeOutcome> {
  try {
    const answer = await callBackend("loginState", {}, { suppressAuthRedirect: true, timeoutMs: TIMEOUT_MS });
    if (!answer.islogin) return "reauth-required";
    const userId = answer.userId?.trim();
    if (userId) useIdentity.setState({ userId, userName: answer.userName ?? "" });
    return "authenticated";
  } catch {
    return "deferred";
  }
}

let latestCheck = 0;

/** Takes over the session that the backend has just confirmed. */
export function adoptSession(userId: string, userName = ""): void {
  latestCheck++;
  useIdentity.setState({ userId, userName });
  useLoginState.setState("authenticated");
}

/** Asks the backend whether the session is valid, and updates the page. If there is no answer, nobody is signed out. */
export async function checkSession(): Promise<LoginProbeOutcome> {
  const check = ++latestCheck;
  const outcome = await probeLoginState();
  const isNews = outcome !== "deferred" || useLoginState.getState() === "unknown";
  if (check === latestCheck && isNews) useLoginState.setState(outcome);
  return outcome;
}

/**
 * Leads to the page for signing in. Addresses other than web pages aren't followed, because they could run a script.
 */
export async function redirectToRelogin(): Promise<void> {
  let address = "";
  try {
    const answer = await callBackend("loginState", {}, { suppressAuthRedirect: true, timeoutMs: TIMEOUT_MS });
    address = answer.loginUrl?.trim() || answer.provider?.redirectUrl?.trim() || "";
  } catch (error) {
    console.warn("获取重新登录地址失败:", error);
  }
  if (/^https?:\/\//i.test(address)) location.replace(address);
  else navigateTo(PATHS.login, { replace: true });
}

/** Logs out, and loads the page again so that nothing of the session stays in memory. */
export async function logoutAndRedirect(): Promise<void> {
  // This must come first, because the backend cuts the socket before it answers.
  useLoggedOut.setState(true);
  let logoutUrl: string | undefined;
  try {
    ({ logoutUrl } = await callBackend("logout", {}, { suppressAuthRedirect: true, timeoutMs: TIMEOUT_MS }));
  } catch (error) {
    // Only the backend can end the session, since that is in a cookie. Showing the login screen would wrongly suggest
    // that it has ended.
    if (errorCode(error) !== "UNAUTHENTICATED") {
      useLoggedOut.setState(false);
      return reportErrorToast(error, { fallbackTitle: t.logoutFailed() });
    }
  }
  sessionStorage.clear();
  location.replace(logoutUrl?.trim() || PATHS.login);
}
