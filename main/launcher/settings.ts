/** Settings for one run from the environment. */
import { randomBytes } from "node:crypto";
import type { PptxSurfaceMode } from "../../shared/desktop/index.ts";
import type { Installation } from "../base/index.ts";
import type { ServiceUrls } from "../services/index.ts";

/** The arguments with which an installer starts the program only to register the Excel add-in. */
export const CONFIGURE_EXCEL_ADDIN = "--configure-excel-addin";
export const EXIT_AFTER_CONFIGURE = "--exit-after-configure";

/** The addresses of the services in development mode, in which they are started separately. */
export function developmentUrls(): ServiceUrls | undefined {
  const frontendUrl = process.env.QUORVEL_DESKTOP_DEV_FRONTEND_URL;
  return frontendUrl ? { frontendUrl, apiUrl: process.env.QUORVEL_DESKTOP_DEV_API_URL ?? "" } : undefined;
}

export function resolvePptxSurfaceMode(env = process.env): PptxSurfaceMode {
  const mode = env.QUORVEL_PPTX_SURFACE_MODE || "native-view";
  if (mode === "native-view" || mode === "native-window") return mode;
  throw new Error(`Invalid QUORVEL_PPTX_SURFACE_MODE: ${mode}`);
}

/**
 * The system for the desktop pet, which only exists on Windows. A checkout can enable it on other systems for
 * development.
 */
export function petSystem({ system, packaged }: Installation): NodeJS.Platform {
  return !packaged && process.env.QUORVEL_DESKTOP_PET === "1" ? "win32" : system;
}

/**
 * Creates the settings for the slides agents' server. The nonce proves to the server that a request comes from the
 * backend of this launch.
 */
export function createPptxSurfaceBootstrap(mode: PptxSurfaceMode, nonce = randomBytes(24).toString("base64url")) {
  if (!/^[\w-]{32}$/.test(nonce)) throw new Error("Invalid PPT surface bootstrap nonce");
  return { mode, nonce };
}
