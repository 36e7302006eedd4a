import { create } from "zustand";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { type ChannelPlatform, normalizeChannelPlatform } from "./platform.ts";

const catalogue = createCatalogue<{ readonly platforms: readonly ChannelPlatform[] }>(
  async () => {
    const { platforms } = await callBackend("channels", {}, { timeoutMs: 15_000 });
    return { platforms: platforms.flatMap((raw, position) => normalizeChannelPlatform(raw, position) ?? []) };
  },
  { platforms: [] },
);

export const { useCatalogue: useChannels, refresh: refreshChannels, load: loadChannels } = catalogue;

/** The actions that are under way. */
export const useChannelWork = create<{
  readonly isTesting: boolean;
  /** The id of the platform that is being disconnected. */
  readonly disconnecting: string | undefined;
}>(() => ({ isTesting: false, disconnecting: undefined }));
