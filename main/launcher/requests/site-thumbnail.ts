import { randomUUID } from "node:crypto";
import type { DesktopApp } from "@quorvel/desktop";
import { SITE_COVER_SIZE } from "../../../shared/conversation/index.ts";
import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import { ended, pause, withDeadline } from "../../../shared/index.ts";
import type { Launcher } from "../state.ts";
import { requestOfficeAddin } from "./office-addin.ts";

const SCHEME = "quorvel-site";
const POLICY = "sandbox allow-scripts; default-src data: blob: 'unsafe-inline' 'unsafe-eval'; frame-src 'none'";
const NO_SCROLLBARS = "<style>::-webkit-scrollbar { display: none }</style>";
const DRAWING_MS = 20_000;
/** How long charts and texts take to appear. A page doesn't tell when its animations have ended. */
const ANIMATIONS_MS = 1200;

/** Draws the page from its HTML, and sends the picture to the backend. */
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

/** Draws a web page that an agent has made. The page is hidden and has no access to the network. */
async function drawSite(app: DesktopApp, html: string): Promise<Uint8Array> {
  const session = app.session(`${SCHEME}-${randomUUID()}`);
  const headers = { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": POLICY };
  session.handleScheme(SCHEME, () => new Response(`${html}${NO_SCROLLBARS}`, { headers }));
  session.setRequestFilter(({ url }) =>
    url.startsWith(`${SCHEME}:`)
      ? { action: "continue" }
      : { action: "answer", response: new Response(null, { status: 204 }) },
  );
  const page = await app.createOffscreenPage({ session, size: SITE_COVER_SIZE });
  // The page's security policy prevents requests, but not navigation to an address that contains the person's input.
  page.on("will-navigate", (navigation) => navigation.preventDefault());
  async function draw() {
    await page.load(`${SCHEME}://page/`);
    await pause(ANIMATIONS_MS);
    return page.capture();
  }
  try {
    return await withDeadline(draw(), DRAWING_MS, () => {
      throw new Error("The page took too long to draw");
    });
  } finally {
    page.close();
    session.unhandleScheme(SCHEME);
    await ended(session.clearStorage());
  }
}
