import { create } from "zustand";
import { ended } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { type ChannelPlatform, normalizeChannelPlatform } from "./platform.ts";

interface ChannelList {
  readonly platforms: readonly ChannelPlatform[];
  readonly status: "loading" | "ready" | "failed";
  readonly isTesting: boolean;
  /** The id of the platform that is being left. */
  readonly disconnecting: string | undefined;
}

export const useChannels = create<ChannelList>(() => ({
  platforms: [],
  status: "loading",
  isTesting: false,
  disconnecting: undefined,
}));

let latest = 0;

/** Throws when the backend doesn't answer. */
export async function refreshChannels(): Promise<void> {
  const own = ++latest;
  const { platforms } = await callBackend("channels", {}, { timeoutMs: 15_000 });
  if (own !== latest) return;
  const usable = platforms.flatMap((raw, position) => normalizeChannelPlatform(raw, position) ?? []);
  useChannels.setState({ platforms: usable, status: "ready" });
}

export async function loadChannels(): Promise<void> {
  useChannels.setState({ status: "loading" });
  await refreshChannels().catch(() => useChannels.setState({ status: "failed" }));
}

/** What is shown stays until the answer comes, and when none does. */
export async function reloadInBackground(): Promise<void> {
  await ended(refreshChannels());
}
