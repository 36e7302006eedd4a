import { useMemo } from "react";
import { QUICK_ACTIONS, type QuickAction } from "../../../../shared/conversation/index.ts";
import { useOffers } from "../../backend-access/index.ts";

/**
 * The quick actions that this edition offers. Music is made in the cloud, and everything else by agents on this
 * computer.
 */
export function useOfferedActions(): readonly QuickAction[] {
  const hasMusic = useOffers("musicCreation");
  return useMemo(() => QUICK_ACTIONS.filter((action) => hasMusic || action !== "音乐生成"), [hasMusic]);
}
