import type { XlsxSurfaceMode } from "../../shared/desktop/index.ts";
import { isOneOf } from "../../shared/index.ts";

/** Anything but "embedded" is chosen for a run, to see workbooks in windows of their own or to go without them. */
export function resolveXlsxSurfaceMode(env = process.env): XlsxSurfaceMode {
  const mode = env.QUORVEL_XLSX_SURFACE_MODE || "embedded";
  if (isOneOf(mode, ["embedded", "independent-window", "off"])) return mode;
  throw new Error(`Invalid QUORVEL_XLSX_SURFACE_MODE: ${mode}`);
}
