import { create } from "zustand";

export type SettingsTab = "general" | "network" | "security" | "privacy" | "memoryLibrary" | "shares" | "account";

export const useSettingsTab = create<SettingsTab>(() => "general");
