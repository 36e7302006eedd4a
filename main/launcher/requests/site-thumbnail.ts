import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import type { Launcher } from "../state.ts";
import { requestOfficeAddin } from "./office-addin.ts";
import { drawSite } from "./site-picture.ts";

/** The page's HTML goes in as the snapshot, and a picture of it goes on to the backend. */
export async function requestSiteThumbnail(
  { app, urls }: Pick<Launcher, "app" | "urls">,
  { appId, userId, sessionId, snapshot, ...given }: DesktopPayload<"sites.localThumbnail">,
): Promise<DesktopData<"sites.localThumbnail">> {
  if (!/^[\da-f-]{36}$/i.test(appId)) throw new Error("Invalid site ID");
  if (!userId) throw new Error("A site thumbnail needs a user");
  const picture = typeof snapshot === "string" && !given.pollOnly ? await drawSite(app, snapshot) : undefined;
  const body = {
    ...given,
    ...(picture && { snapshot: `data:image/png;base64,${Buffer.from(picture).toString("base64")}` }),
  };
  const headers = {
    "X-Quorvel-User": userId,
    ...(sessionId && { Authorization: `Bearer ${sessionId}`, "X-Quorvel-Session": sessionId }),
  };
  return requestOfficeAddin(urls?.apiUrl, `/api/sites/${appId}/local-thumbnail`, { headers, body, timeoutMs: 10_000 });
}
