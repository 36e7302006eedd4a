import { useMemo } from "react";
import { QUICK_ACTIONS, type QuickAction } from "../../../../shared/conversation/index.ts";
import { useOffers } from "../../backend-access/index.ts";

/** Music needs the cloud. All else agents make here. */
export function useOfferedActions(): readonly QuickAction[] {
  const hasMusic = useOffers("musicCreation");
  return useMemo(() => QUICK_ACTIONS.filter((action) => hasMusic || action !== "音乐生成"), [hasMusic]);
}
