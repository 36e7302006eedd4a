import { useEffect } from "react";
import { create } from "zustand";
import { runUnobserved } from "../../../shared/index.ts";

type OpenedLater = typeof import("./opened-later.ts");

const useLoaded = create<{ readonly later?: OpenedLater }>(() => ({}));

/** Fetches it when the first screen stands, so that it is there by the first press. */
export function useLoadedLater(): void {
  useEffect(() => {
    const load = () => runUnobserved(async () => useLoaded.setState({ later: await import("./opened-later.ts") }));
    const waiting = requestIdleCallback(load, { timeout: 500 });
    return () => cancelIdleCallback(waiting);
  }, []);
}

export function useOpenedLater(): OpenedLater | undefined {
  return useLoaded(({ later }) => later);
}
