import { useMemo } from "react";
import { WatchWindow } from "../panels/index.ts";
import { ribbonStore, useRibbon } from "./state.ts";

/** The watch window while it is open. It stands beside the grid. */
export function WatchPane() {
  const isOpen = useRibbon((state) => state.watchWindowOpen);
  const host = useRibbon((state) => state.host);
  const context = useMemo(() => host?.commandContext(), [host]);
  if (!isOpen || !context) return null;
  return <WatchWindow context={context} onClose={() => ribbonStore.setState({ watchWindowOpen: false })} />;
}
