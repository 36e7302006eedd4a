/** Settings for one run from the environment. */
import { randomBytes } from "node:crypto";
import type { PptxSurfaceMode } from "../../shared/desktop/index.ts";
import type { Installation } from "../base/index.ts";
import type { ServiceUrls } from "../services/index.ts";

/** An installer's wishes for one run: to make the Excel add-in known to Excel, and to do nothing else. */
export const CONFIGURE_EXCEL_ADDIN = "--configure-excel-addin";
export const EXIT_AFTER_CONFIGURE = "--exit-after-configure";

/** The addresses of the services in development mode, in which they are started separately. */
export function developmentUrls(env = process.env): ServiceUrls | undefined {
  const frontendUrl = env.QUORVEL_DESKTOP_DEV_FRONTEND_URL;
  return frontendUrl ? { frontendUrl, apiUrl: env.QUORVEL_DESKTOP_DEV_API_URL ?? "" } : undefined;
}

export function resolvePptxSurfaceMode(env = process.env): PptxSurfaceMode {
  const mode = env.QUORVEL_PPTX_SURFACE_MODE || "native-view";
  if (mode === "native-view" || mode === "native-window") return mode;
  throw new Error(`Invalid QUORVEL_PPTX_SURFACE_MODE: ${mode}`);
}

/** The pet lives on Windows. In a checkout it can be had elsewhere too, to work on it. */
export function petSystem({ system, packaged }: Installation, env = process.env): NodeJS.Platform {
  return !packaged && env.QUORVEL_DESKTOP_PET === "1" ? "win32" : system;
}

/** The nonce proves to the slides agents' server that a request comes from this launch's own backend. */
export function createPptxSurfaceBootstrap(mode: PptxSurfaceMode, nonce = randomBytes(24).toString("base64url")) {
  if (!/^[\w-]{32}$/.test(nonce)) throw new Error("Invalid PPT surface bootstrap nonce");
  return { mode, nonce };
}
