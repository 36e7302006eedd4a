import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { compact, errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import { sanitizeChildEnv } from "../child-env.ts";
import { NativeServiceHostError } from "../native/errors.ts";
import type { LaunchContext } from "../native/launch-spec.ts";
import type { Site } from "../site.ts";
import { resolveScriptName } from "./commands.ts";
import type { ServiceHostHandle, ServiceHostProfile } from "./handle.ts";
import { prepareNativeServiceHostStart, waitForPriorShutdown } from "./prior-host.ts";
import { resolveServiceHostProfile } from "./profile.ts";

export interface StartOptions extends LaunchContext {
  readonly installation: Site;
  readonly profile?: ServiceHostProfile;
  readonly pptxSurfaceBootstrap?: { readonly mode: string; readonly nonce: string };
  readonly xlsxSurfaceNonce?: string;
  /** Returns the edition definitions of a packaged build. */
  readonly readBundledDistributionPayload?: () => string | undefined;
  /**
   * Cancels the start. It has no effect once the process exists: the caller must get the handle to be able to stop the
   * host.
   */
  readonly signal?: AbortSignal;
  readonly onStdoutLine?: (line: string) => void;
}

/** Stops earlier services and starts the host. Resolves once the process exists, long before the services respond. */
export async function startManagedServices(options: StartOptions): Promise<ServiceHostHandle> {
  const { installation, signal, profile = resolveServiceHostProfile(installation).profile } = options;
  signal?.throwIfAborted();
  const launchStartedAt = Date.now();
  await (profile === "native" ? prepareNativeServiceHostStart(installation) : waitForPriorShutdown(installation));
  signal?.throwIfAborted();

  const { launcher, script, args, cwd } = resolveScriptName(installation, profile, options);
  if (script && !existsSync(join(cwd, script))) throw new Error(`Missing startup script: ${join(cwd, script)}`);
  const failure = (what: string, cause: unknown) =>
    profile === "native"
      ? new NativeServiceHostError("NATIVE_SERVICE_HOST_SPAWN_FAILED", `${what}: ${errorMessage(cause)}`, { cause })
      : cause;

  const spawnedAt = Date.now();
  let child: ServiceHostHandle["child"];
  try {
    // The host's standard input stays open while this process lives. Its end tells the host that this process has
    // ended.
    child = spawn(launcher, args, { cwd, env: hostEnvironment(options), windowsHide: true });
  } catch (error) {
    throw failure("Failed to spawn native service host", error);
  }
  child.on("error", ({ message }) => appendLog(`[services] ${profile} spawn failed: ${message}`, "ERROR", "services"));
  await once(child, "spawn").catch((error) => {
    throw failure("Native service host failed to start", error);
  });
  appendLog(`[services] service_host_profile=${profile} spawned ${launcher} ${args.join(" ")}, pid=${child.pid}`);
  relayOutput(child, options.onStdoutLine);
  return { child, profile, installation, launchStartedAt, spawnedAt };
}

function hostEnvironment(options: StartOptions): NodeJS.ProcessEnv {
  const { installation, pptxSurfaceBootstrap } = options;
  const added = compact({
    QUORVEL_BUNDLED_DISTRIBUTIONS_JSON: options.readBundledDistributionPayload?.(),
    QUORVEL_MACOS_BUNDLED: installation.system === "darwin" && installation.packaged ? "1" : undefined,
    QUORVEL_PPTX_SURFACE_MODE: pptxSurfaceBootstrap?.mode,
    QUORVEL_PPTX_SURFACE_NONCE: pptxSurfaceBootstrap?.nonce,
    QUORVEL_XLSX_SURFACE_NONCE: options.xlsxSurfaceNonce,
  });
  return { ...sanitizeChildEnv(installation), ...added };
}

function relayOutput(child: ServiceHostHandle["child"], onStdoutLine: StartOptions["onStdoutLine"]): void {
  createInterface({ input: child.stdout }).on("line", (text) => {
    const line = text.trim();
    if (!line) return;
    appendLog(`[services] stdout: ${line}`);
    onStdoutLine?.(line);
  });
  child.stderr.setEncoding("utf8").on("data", (text: string) => {
    appendLog(`[services] stderr: ${text.trim()}`, "ERROR");
  });
}
