/** The installation, as far as the services need it. */
import { hostLogFolder, type Place } from "@quorvel/service-host";
import { type Installation, resolveLumaroUserDataRoot } from "../base/index.ts";

export interface Site extends Pick<Installation, "system" | "root" | "buildFolder" | "packaged"> {
  /** The environment. If absent, that of this process. */
  readonly env?: NodeJS.ProcessEnv;
}

export function placeOf({ system, root, env = process.env }: Site): Place {
  return { system, root, env, dataRoot: resolveLumaroUserDataRoot(env) };
}

export function runFolder(site: Site): string {
  return hostLogFolder(placeOf(site));
}
