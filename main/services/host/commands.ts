/** The command lines that start and stop the services. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { builtFiles } from "@quorvel/service-host";
import { type LaunchContext, resolveNativeServiceHostLaunchSpec } from "../native/launch-spec.ts";
import type { Site } from "../site.ts";
import type { ServiceHostHandle, ServiceHostProfile } from "./handle.ts";

interface HostCommand {
  readonly launcher: string;
  /** The path of the script. Empty for the native host. */
  readonly script: string;
  readonly args: readonly string[];
  readonly cwd: string;
}

export function resolveScriptName(site: Site, profile: ServiceHostProfile, context: LaunchContext = {}): HostCommand {
  if (profile === "native") {
    const { executable, args, cwd } = resolveNativeServiceHostLaunchSpec(site, context);
    return { launcher: executable, script: "", args, cwd };
  }
  return scriptCommand(site, "start", existsSync(builtFiles(site.buildFolder).backend) ? ["-Quick"] : []);
}

export function stopCommand({ installation, child }: ServiceHostHandle, detached = false): HostCommand {
  const { system, root, buildFolder } = installation;
  // On Windows a detached process has no console. PowerShell would exit at once, but Node doesn't need a console.
  if (detached && system === "win32") {
    const args = [builtFiles(buildFolder).supervisor, "--mode", "stop", "--project-root", root];
    return { launcher: process.execPath, script: "", args, cwd: root };
  }
  return scriptCommand(installation, "stop", ["-ServiceHostProcessId", String(child.pid ?? 0)]);
}

function scriptCommand({ system, root }: Site, verb: "start" | "stop", windowsArgs: readonly string[]): HostCommand {
  const cwd = join(root, "scripts");
  if (system !== "win32") return { launcher: "bash", script: `${verb}-macos.sh`, args: [`${verb}-macos.sh`], cwd };
  const script = `${verb}-windows.ps1`;
  const args = ["-NoProfile", "-ExecutionPolicy", "Bypass", "-File", script, ...windowsArgs];
  return { launcher: "powershell.exe", script, args, cwd };
}
