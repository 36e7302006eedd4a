import { useEffect } from "react";
import { create } from "zustand";
import { runUnobserved } from "../../../shared/index.ts";

type OpenedLater = typeof import("./opened-later.ts");

const useLoaded = create<{ readonly later?: OpenedLater }>(() => ({}));

/** Loads these parts once the first screen is shown, so that they are there when they are first needed. */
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
