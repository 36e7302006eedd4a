import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import { isRecord } from "../../../shared/index.ts";
import { postToLocalApi } from "./local-api.ts";

export async function requestSiteThumbnail(
  apiUrl: string | undefined,
  { appId, userId, sessionId, ...body }: DesktopPayload<"sites.localThumbnail">,
): Promise<DesktopData<"sites.localThumbnail">> {
  if (!/^[\da-f-]{36}$/i.test(appId)) throw new Error("Invalid site ID");
  if (!userId) throw new Error("A site thumbnail needs a user");
  const headers = {
    "X-Quorvel-User": userId,
    ...(sessionId && { Authorization: `Bearer ${sessionId}`, "X-Quorvel-Session": sessionId }),
  };
  const answer = await postToLocalApi(apiUrl, { path: `/api/sites/${appId}/local-thumbnail`, headers, body });
  if (answer.status < 200 || answer.status > 299) throw new Error(`Site thumbnail request failed (${answer.status})`);
  try {
    const parsed: unknown = JSON.parse(answer.body);
    return isRecord(parsed) ? parsed : {};
  } catch {
    return {};
  }
}
