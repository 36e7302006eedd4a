import type { DesktopPetBridge } from "../shared/desktop/index.ts";

declare const desktopPet: DesktopPetBridge;

/** The page's line to the main process. */
export const bridge = desktopPet;
