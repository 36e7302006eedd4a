import { showDialog } from "../../ui-kit/index.ts";
import { type SettingsTab, useSettingsTab } from "./settings-tab.ts";

let isOpen = false;

/** Loaded when first needed. One that is open already goes to the tab. */
export async function openSettings(tab: SettingsTab = "general"): Promise<void> {
  useSettingsTab.setState(tab, true);
  if (isOpen) return;
  isOpen = true;
  try {
    const { settingsCentre } = await import("./settings-centre.tsx");
    await showDialog(settingsCentre);
  } finally {
    isOpen = false;
  }
}
