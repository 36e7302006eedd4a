/**
 * Runs the program with its pages from Vite's development servers, so that a change is visible as soon as it is saved.
 * With `--slides`, only the slides editor is started. Otherwise the backend runs here, too, and the launcher doesn't
 * start any services.
 */
import { fork, spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { join } from "node:path";
import { createServer, type ServerOptions } from "vite";
import { BUILD_FOLDER, ENTRY } from "./build/folder.mjs";
import { PAGE_FILES, PAGES, page } from "./build/targets.ts";
import { ROOT } from "./source-files.ts";

const BACKEND_PATHS = ["/api/", "/uploads/", "/socket.io/"];

async function serve(name: keyof typeof PAGES, proxy?: ServerOptions["proxy"]): Promise<string | undefined> {
  const server = await createServer({
    ...page(name, PAGES[name]),
    base: "/",
    cacheDir: join(ROOT, "node_modules", ".vite", name),
    server: { host: "127.0.0.1", fs: { allow: [ROOT] }, proxy },
  });
  await server.listen();
  return server.resolvedUrls?.local[0];
}

/**
 * Starts the backend. Returns the launcher's environment variables for it. The backend ends with this process, to which
 * it is connected by a channel.
 */
async function startBackend(): Promise<NodeJS.ProcessEnv> {
  const { QUORVEL_API_PORT = "3004" } = process.env;
  const apiUrl = `https://127.0.0.1:${QUORVEL_API_PORT}/`;
  const toBackend = { target: apiUrl, changeOrigin: true, secure: false, ws: true };
  const shared = {
    QUORVEL_API_PORT,
    QUORVEL_DESKTOP_DEV_FRONTEND_URL: await serve(
      "conversation",
      Object.fromEntries(BACKEND_PATHS.map((path) => [path, toBackend])),
    ),
    QUORVEL_DESKTOP_DEV_API_URL: apiUrl,
    QUORVEL_DESKTOP_CAPABILITY_TOKEN: randomBytes(32).toString("base64"),
    QUORVEL_PPTX_SURFACE_NONCE: randomBytes(24).toString("base64url"),
    QUORVEL_XLSX_SURFACE_NONCE: randomBytes(24).toString("base64url"),
    QUORVEL_XLSX_RENDERER_DEV_URL: `${await serve("workbook")}${PAGE_FILES.workbook}`,
  };
  // The backend has its own process group: if the program refuses to quit after Ctrl+C, the backend must keep running.
  fork(join(BUILD_FOLDER, "backend", "main.js"), { env: { ...process.env, ...shared }, execArgv: [], detached: true });
  return shared;
}

const args = process.argv.slice(2);
const env = {
  ...process.env,
  ...(args.includes("--slides") ? { QUORVEL_PPTX_STANDALONE: "1" } : await startBackend()),
  QUORVEL_PPTX_RENDERER_DEV_URL: await serve("slides"),
  SUPPORT_DEV_TOOLS: "1",
};

// The program decides whether Ctrl+C ends it, since there may be unsaved work.
process.on("SIGINT", () => {});
const program = spawn(process.execPath, [ENTRY, ...args], { cwd: process.env.INIT_CWD, stdio: "inherit", env });
const [exitCode] = await once(program, "exit");
process.exit(exitCode ?? 1);
