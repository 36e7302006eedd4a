import { serveStatic } from "@hono/node-server/serve-static";
import type { Hono } from "hono";

/** A path that names no file is one of the page's own routes, and gets its index. */
export function servePage(app: Hono, root: string): void {
  app.get("*", serveStatic({ root }));
  // A script or picture that is missing must not arrive as HTML.
  app.get("/:folder{assets|icons|images|avatars|uploads}/*", (http) => http.notFound());
  app.get("*", serveStatic({ root, path: "index.html" }));
}
