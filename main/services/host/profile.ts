/** Chooses the kind of host that runs the services. */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog } from "../../base/index.ts";
import type { Site } from "../site.ts";
import type { ServiceHostProfile } from "./handle.ts";

const PROFILE_MARKER = "native-service-host-default.json";

interface ProfileChoice {
  readonly profile: ServiceHostProfile;
  /** The rule that decided, for the log. */
  readonly source: "packaged-windows" | "cli:powershell" | "cli:native" | "env" | "marker" | "default";
}

export function resolveServiceHostProfile(site: Site, args: readonly string[] = process.argv): ProfileChoice {
  const asked = (site.env ?? process.env).QUORVEL_NATIVE_SERVICE_HOST;
  if (site.packaged && site.system === "win32") return { profile: "native", source: "packaged-windows" };
  if (args.includes("--powershell-service-host")) return { profile: "powershell", source: "cli:powershell" };
  if (args.includes("--native-service-host")) return { profile: "native", source: "cli:native" };
  if (asked === "1" || asked === "0") return { profile: asked === "1" ? "native" : "powershell", source: "env" };
  if (nativeProfileMarkerPaths(site).some(selectsNative)) return { profile: "native", source: "marker" };
  // Some companies' policies forbid PowerShell scripts, and Node can run the same supervisor without them.
  return { profile: site.system === "win32" ? "native" : "powershell", source: "default" };
}

function nativeProfileMarkerPaths({ root, buildFolder }: Site): string[] {
  return [...new Set([join(root, "resources", PROFILE_MARKER), join(buildFolder, PROFILE_MARKER)])];
}

function selectsNative(path: string): boolean {
  if (!existsSync(path)) return false;
  try {
    const marker = JSON.parse(readFileSync(path, "utf8").trim() || "null");
    return marker?.schemaVersion === 1 && marker.testOnly === true && marker.profile === "native";
  } catch (error) {
    appendLog(`[services] invalid native profile marker ${path}: ${errorMessage(error)}`, "WARN", "services");
    return false;
  }
}
