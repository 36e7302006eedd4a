/** Window modes for development, in which the main window stays hidden or never takes the focus. */
import { isOneOf } from "../../shared/index.ts";
import type { Installation } from "../base/index.ts";
import { logWindow } from "./log.ts";

export const DESKTOP_WINDOW_MODE_ENV = "QUORVEL_DESKTOP_WINDOW_MODE";
const MODES = ["default", "hidden", "inactive"] as const;

export type DesktopWindowMode = (typeof MODES)[number];

export function resolveDesktopWindowMode(
  { packaged }: Pick<Installation, "packaged">,
  env = process.env,
): DesktopWindowMode {
  const mode = (!packaged && env[DESKTOP_WINDOW_MODE_ENV]?.trim().toLowerCase()) || "default";
  if (isOneOf(mode, MODES)) return mode;
  const accepted = MODES.map((name) => `"${name}"`).join(", ");
  logWindow(`${DESKTOP_WINDOW_MODE_ENV}="${mode}" is none of ${accepted}; using default`, "WARN");
  return "default";
}

export function isWindowActivationSuppressed(installation: Pick<Installation, "packaged">, env = process.env): boolean {
  return resolveDesktopWindowMode(installation, env) !== "default";
}
