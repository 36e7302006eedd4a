/** Starts the backend without a desktop, as for using the program in an ordinary browser. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { findBrowser } from "@quorvel/desktop";
import { type Browser, chromium, type Frame, type Page } from "playwright-core";
import { BUILD_FOLDER } from "../../scripts/build/folder.mjs";
import { keepNotices } from "./notices.ts";
import type { Home } from "./program.ts";
import { PATIENCE_MS, until } from "./waiting.ts";

interface LoneBackend {
  readonly window: Page;
  readonly page: Frame;
  end(): Promise<void>;
}

export async function startLoneBackend(home: Home, env: NodeJS.ProcessEnv): Promise<LoneBackend> {
  const { PATH } = process.env;
  const ports = { QUORVEL_WEB_PORT: "0", QUORVEL_API_PORT: "0" };
  const child = spawn(process.execPath, [join(BUILD_FOLDER, "backend", "main.js")], {
    env: { PATH, HOME: home.folder, ...ports, ...env },
  });
  const exited = once(child, "exit");
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
  let browser: Browser | undefined;
  async function end() {
    await browser?.close();
    child.kill();
    await exited;
  }
  try {
    const link = await until("the login link", () => /log in at (\S+)/.exec(output)?.[1]);
    browser = await chromium.launch({ executablePath: findBrowser() });
    const context = await browser.newContext({ ignoreHTTPSErrors: true, viewport: { width: 1440, height: 900 } });
    context.setDefaultTimeout(PATIENCE_MS);
    keepNotices(context);
    const window = await context.newPage();
    await window.goto(link);
    return { window, page: window.mainFrame(), end };
  } catch (error) {
    await end();
    throw error;
  }
}
