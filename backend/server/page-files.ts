/** Serves the page, and sets its security policy. */
import { createHash } from "node:crypto";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { serveStatic } from "@hono/node-server/serve-static";
import type { Context, Hono } from "hono";
import type { Handlers } from "../base/index.ts";

/**
 * The security policy of the page. It has access to the desktop's bridge and shows foreign texts, so only its own
 * scripts can run.
 */
function policyFor(index: string): string {
  const hashes = Array.from(
    index.matchAll(/<script>(.*?)<\/script>/gs),
    ([, script = ""]) => `'sha256-${createHash("sha256").update(script.replaceAll("\r\n", "\n")).digest("base64")}'`,
  );
  return [
    "default-src 'self'",
    ["script-src 'self' 'wasm-unsafe-eval'", ...hashes].join(" "),
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data: blob:",
    // The page can't load anything from other hosts, even if a foreign text mentions them. The backend loads what the
    // person wants.
    ...["img-src", "media-src", "connect-src"].map((kind) => `${kind} 'self' data: blob:`),
    "frame-src 'self' blob:",
    // This allows the browser's PDF viewer.
    "object-src blob:",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join("; ");
}

/** Serves the page's files. A path without a file is one of the page's own routes, and gets the index. */
export function servePage(app: Hono, root: string): void {
  async function serveIndex(http: Context) {
    const index = await readFile(join(root, "index.html"), "utf8");
    return http.html(index, 200, { "Content-Security-Policy": policyFor(index) });
  }
  app.on("GET", ["/", "/index.html"], serveIndex);
  app.get("*", serveStatic({ root }));
  // For a missing script or picture, HTML would be a wrong answer.
  app.get("/:folder{assets|icons|images|avatars}/*", (http) => http.notFound());
  app.get("*", serveIndex);
}

/**
 * The page of a sandboxed frame for scripts, which only our own page may fill. `frame-ancestors` can't express that,
 * since it also counts the window's shell, which has another origin. Even in the sandbox, `location.origin` is that of
 * the page's address.
 */
const SCRIPT_FRAME = `<!doctype html><meta charset="utf-8"><script>
  addEventListener("message", ({ source, origin, data }) => {
    if (source !== parent || origin !== location.origin || typeof data?.html !== "string") return;
    document.open();
    document.write(data.html);
    document.close();
  });
  parent.postMessage({ wantsHtml: true }, "*");
</script>`;

/**
 * The policy of the frame, which can only use the content of its HTML. The surrounding page prevents it from navigating
 * to any other document.
 */
const SCRIPT_FRAME_POLICY =
  "sandbox allow-scripts; default-src data: blob: 'unsafe-inline' 'unsafe-eval'; frame-src 'none'";

export const PAGE_ROUTES = {
  scriptFrame: (_backend, _request, http) =>
    http.html(SCRIPT_FRAME, 200, { "Content-Security-Policy": SCRIPT_FRAME_POLICY }),
} satisfies Partial<Handlers>;
