import type { XlsxSurfaceMode } from "../../shared/desktop/index.ts";
import { isOneOf } from "../../shared/index.ts";

/**
 * Returns how workbooks are shown. For a single run, the environment can choose windows of their own, or no workbooks
 * at all.
 */
export function resolveXlsxSurfaceMode(env = process.env): XlsxSurfaceMode {
  const mode = env.QUORVEL_XLSX_SURFACE_MODE || "embedded";
  if (isOneOf(mode, ["embedded", "independent-window", "off"])) return mode;
  throw new Error(`Invalid QUORVEL_XLSX_SURFACE_MODE: ${mode}`);
}
