/** A service host that this process has started. */
import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { deferred, withDeadline } from "../../../shared/index.ts";
import type { Site } from "../site.ts";

/** The kind of host. "powershell" means the start and stop scripts, also on other systems. */
export type ServiceHostProfile = "native" | "powershell";

export interface ServiceHostHandle {
  readonly child: ChildProcessWithoutNullStreams;
  readonly profile: ServiceHostProfile;
  readonly installation: Site;
  /** When the start was requested. Older files belong to an earlier launch. */
  readonly launchStartedAt: number;
  /**
   * When the host was started. The previous host had ended by then, and may have written the runtime state until that
   * time.
   */
  readonly spawnedAt: number;
}

type Child = ServiceHostHandle["child"];

export function childHasExited(child: Child): boolean {
  return child.exitCode !== null || child.signalCode !== null;
}

/**
 * Tells whether a host that has exited may have left services running. A start script may do so on Windows when it
 * succeeds. In all other cases, the services end with the host.
 */
export function mayHaveLeftServices({ child, profile, installation }: ServiceHostHandle): boolean {
  return profile === "powershell" && installation.system === "win32" && child.exitCode === 0;
}

/** Watches for the child's end. `ended` settles when it exits or fails, unless `cleanup` was called before. */
export function watchChildEnd(child: Child): { ended: Promise<void>; cleanup(): void } {
  const { promise: ended, resolve } = deferred();
  const onEnd = () => resolve();
  child.on("exit", onEnd).on("error", onEnd);
  if (childHasExited(child)) onEnd();
  return { ended, cleanup: () => void child.off("exit", onEnd).off("error", onEnd) };
}

export function waitForChildExit(child: Child, timeoutMs: number): Promise<boolean> {
  const { ended, cleanup } = watchChildEnd(child);
  const exited = ended.then(() => true);
  return withDeadline(exited, timeoutMs, () => false).finally(cleanup);
}
