/** Runs the slides editor with its page from Vite's development server, so that a change shows as it is saved. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createServer } from "vite";
import { ENTRY } from "./build/folder.mjs";
import { PAGES, page } from "./build/targets.ts";
import { ROOT } from "./source-files.ts";

const server = await createServer({
  ...page("slides", PAGES.slides),
  base: "/",
  server: { host: "127.0.0.1", fs: { allow: [ROOT] } },
});
await server.listen();

// The program decides whether Ctrl+C ends it: there may be unsaved work.
process.on("SIGINT", () => {});
const program = spawn(process.execPath, [ENTRY, ...process.argv.slice(2)], {
  cwd: process.env.INIT_CWD,
  stdio: "inherit",
  env: {
    ...process.env,
    QUORVEL_PPTX_STANDALONE: "1",
    QUORVEL_PPTX_RENDERER_DEV_URL: server.resolvedUrls?.local[0],
    SUPPORT_DEV_TOOLS: "1",
  },
});
const [exitCode] = await once(program, "exit");
await server.close();
process.exit(exitCode ?? 1);
