// Plain JavaScript, like all that runs before the dependencies are there.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { delimiter, join, resolve } from "node:path";

export const ROOT = resolve(import.meta.dirname, "..");

/** Runs a command line in the project's root, with the project's tools on the path. When it fails, so does this script. */
export async function run(command) {
  console.log(`> ${command}`);
  const PATH = [join(ROOT, "node_modules", ".bin"), process.env.PATH].join(delimiter);
  const child = spawn(command, { cwd: ROOT, env: { ...process.env, PATH }, shell: true, stdio: "inherit" });
  const [status] = await once(child, "exit");
  if (status !== 0) process.exit(status ?? 1);
}
