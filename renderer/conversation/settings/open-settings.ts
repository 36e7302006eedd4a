import { showDialog } from "../../ui-kit/index.ts";
import { type SettingsTab, useSettingsTab } from "./settings-tab.ts";

let isOpen = false;

/**
 * Opens the settings at a tab. They are loaded when they are first needed; if they are open already, only the tab
 * changes.
 */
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
