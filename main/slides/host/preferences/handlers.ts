import { broadcastAutoSavePolicy, resetAutoSaveOnPreferenceChange } from "../autosave/autosave.ts";
import type { Caller, InternalHandlers } from "../messages/internal-handlers.ts";
import type { PlatformMethods } from "../platform/methods.ts";

export const preferenceHandlers = {
  async getUiPreferences({ host }) {
    const { enabled, preferenceVersion } = await host.preferences.getAutoSave();
    return { autosave: enabled, preferenceVersion };
  },

  async setUiPreference(caller, { value, preferenceVersion }) {
    assertHuman(caller, "Only a live human editor may change Slides preferences");
    const { accepted, policy } = await caller.host.preferences.setAutoSaveIfVersion(value, preferenceVersion);
    if (accepted) broadcastAutoSavePolicy(caller.host, policy);
    return { accepted, preferenceVersion: policy.preferenceVersion };
  },
} satisfies InternalHandlers;

export const preferenceMethods = {
  async setAutoSavePref(caller, enabled) {
    assertHuman(caller, "Only a live human editor may change auto-save");
    const changedAt = Date.now();
    const policy = await caller.host.preferences.setAutoSave(enabled);
    resetAutoSaveOnPreferenceChange(caller.host, changedAt);
    broadcastAutoSavePolicy(caller.host, policy);
  },
} satisfies PlatformMethods;

function assertHuman({ editor }: Caller, refusal: string): void {
  if (editor.actor.kind !== "human" || editor.role === "audience") throw new Error(refusal);
}
