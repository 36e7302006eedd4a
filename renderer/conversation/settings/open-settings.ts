import { showDialog } from "../../ui-kit/index.ts";

export type SettingsTab = "general" | "network" | "security" | "privacy" | "memoryLibrary" | "shares" | "account";

let isOpen = false;

/** Loaded when first needed. */
export async function openSettings(tab: SettingsTab = "general"): Promise<void> {
  if (isOpen) return;
  isOpen = true;
  try {
    const { settingsCentre } = await import("./settings-centre.tsx");
    await showDialog((close) => settingsCentre(tab, close));
  } finally {
    isOpen = false;
  }
}
