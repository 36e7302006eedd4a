/** The person's sites, kept up to date while the page shows them anywhere. */
import { useEffect } from "react";
import type { Site } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { stopAll } from "../base/index.ts";
import { onSocketEvent, registerReconnectCallback } from "../socket/index.ts";

const catalogue = createCatalogue<{ readonly sites: readonly Site[] }>(() => callBackend("sites"), { sites: [] });

export const refreshSites = catalogue.refresh;
/** The sites as last loaded. This doesn't load them, and is only good for their names. */
export const useKnownSites = catalogue.useCatalogue;

let viewers = 0;
let unfollow = () => {};

function follow(): () => void {
  const refresh = () => runUnobserved(refreshSites);
  refresh();
  return stopAll([registerReconnectCallback(refresh), onSocketEvent("sites_changed", refresh)]);
}

export function useSites() {
  useEffect(() => {
    viewers += 1;
    if (viewers === 1) unfollow = follow();
    return () => {
      viewers -= 1;
      if (viewers === 0) unfollow();
    };
  }, []);
  return catalogue.useCatalogue();
}

export function useSite(id: string): Site | undefined {
  return useSites().sites.find((site) => site.id === id);
}
