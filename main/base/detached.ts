import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";

/** Starts a program that outlives this one, without a shell. Fails only when the process can't be created. */
export async function startDetached(
  program: string,
  args: readonly string[],
  windowsHide = false,
): Promise<ChildProcess> {
  const child = spawn(program, args, { detached: true, stdio: "ignore", windowsHide });
  child.unref();
  await once(child, "spawn");
  // After this point, only sending signals can fail.
  child.on("error", () => {});
  return child;
}
