import { ROUTES, type RouteAnswer } from "../../../../shared/conversation/index.ts";
import { apiFetch } from "../../backend-access/index.ts";
import { t } from "./texts.ts";

/**
 * Deletes the person's account. Returns a message if that has failed; otherwise the page is loaded again without the
 * account.
 */
export async function deregisterAccount(): Promise<string | undefined> {
  const { method, path } = ROUTES.deregisterAccount;
  try {
    const response = await apiFetch(path, { method, cookieOnly: true, suppressAuthRedirect: true });
    const answer: Partial<RouteAnswer<"deregisterAccount">> = (await response.json().catch(() => null)) ?? {};
    if (!response.ok || answer.success !== true) return answer.message || t.notCancelled();
  } catch {
    return t.networkError();
  }
  location.reload();
  return undefined;
}
