import { useMemo } from "react";
import { WatchWindow } from "../panels/index.ts";
import { ribbonStore, useRibbon } from "./state.ts";

/** The watch window, which is beside the grid while it is open. */
export function WatchPane() {
  const isOpen = useRibbon((state) => state.watchWindowOpen);
  const host = useRibbon((state) => state.host);
  const context = useMemo(() => host?.commandContext(), [host]);
  if (!isOpen || !context) return null;
  return <WatchWindow context={context} onClose={() => ribbonStore.setState({ watchWindowOpen: false })} />;
}
