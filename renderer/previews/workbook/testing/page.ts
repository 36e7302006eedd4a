/** Opens the preview of a workbook in a browser, without the rest of the program. Used by tests and by `show.ts`. */
import { readFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import { extname, join } from "node:path";
import { findBrowser } from "@quorvel/desktop";
import { type Browser, chromium, type Page } from "playwright-core";
import { build } from "vite";
import { BUILD_FOLDER } from "../../../../scripts/build/folder.mjs";
import { page as pageConfig } from "../../../../scripts/build/targets.ts";

const NAME = "workbook-preview";
const FOLDER = join(BUILD_FOLDER, "pages", NAME);
const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html",
  ".js": "text/javascript",
  ".css": "text/css",
  ".svg": "image/svg+xml",
};

interface PreviewPage {
  readonly page: Page;
  /** The errors in the page so far. */
  readonly problems: readonly string[];
}

export interface PreviewBrowser {
  open(
    name: string,
    bytes: Uint8Array,
    options?: { readonly width?: number; readonly height?: number; readonly theme?: "dark" },
  ): Promise<PreviewPage>;
  close(): Promise<void>;
}

export async function previewBrowser(): Promise<PreviewBrowser> {
  await build(pageConfig(NAME, "renderer/previews/workbook/testing/page"));
  const files = new Map<string, Uint8Array>();
  const server = createServer(async (request, response) => {
    const path = decodeURIComponent(new URL(request.url ?? "/", "http://localhost").pathname);
    const file =
      files.get(path) ?? (await readFile(join(FOLDER, path === "/" ? "index.html" : path)).catch(() => null));
    if (file)
      response.writeHead(200, { "content-type": TYPES[extname(path) || ".html"] ?? "application/octet-stream" });
    else response.writeHead(path === "/favicon.ico" ? 204 : 404);
    response.end(file);
  });
  const origin = await listening(server);
  const browser: Browser = await chromium.launch({ executablePath: findBrowser() });
  // All pages share one context, so that the scripts are compiled only once.
  const context = await browser.newContext({ reducedMotion: "reduce" });
  return {
    async open(name, bytes, { width = 1100, height = 800, theme } = {}) {
      files.set(`/files/${name}`, bytes);
      const page = await context.newPage();
      await page.setViewportSize({ width, height });
      const problems: string[] = [];
      page.on("pageerror", (error) => problems.push(error.stack ?? error.message));
      page.on("console", (message) => message.type() === "error" && problems.push(message.text()));
      await page.goto(`${origin}/?${new URLSearchParams({ name, ...(theme && { theme }) })}`);
      return { page, problems };
    },
    async close() {
      await browser.close();
      server.close();
    },
  };
}

function listening(server: Server): Promise<string> {
  return new Promise((resolve) => {
    server.listen(0, "127.0.0.1", () => {
      const address = server.address();
      resolve(`http://127.0.0.1:${typeof address === "object" ? address?.port : ""}`);
    });
  });
}
