import { useEffect, useState } from "react";
import { z } from "zod";
import { storedState } from "../../../base/index.ts";

const HINT_MS = 8000;

const useHintShown = storedState("quorvel-memory-hint-shown", z.boolean(), false);

interface HintConditions {
  /** Of the settings. */
  readonly activeTab: string;
  readonly memoryLibraryView: "library" | "governance";
  readonly memoryEnabled: boolean;
  readonly cloudMemory: boolean;
  readonly modalOpen: boolean;
}

/** Says once, and for a while, what the memory library is for. */
export function useMemoryLibraryHint(conditions: HintConditions): { readonly showHint: boolean } {
  const { activeTab, memoryLibraryView, memoryEnabled, cloudMemory, modalOpen } = conditions;
  const [showHint, setShown] = useState(false);
  const isThere =
    activeTab === "memoryLibrary" && memoryLibraryView !== "governance" && cloudMemory && memoryEnabled && modalOpen;
  useEffect(() => {
    if (!isThere || useHintShown.getState()) return;
    useHintShown.setState(true, true);
    setShown(true);
    const timer = setTimeout(setShown, HINT_MS, false);
    return () => {
      clearTimeout(timer);
      setShown(false);
    };
  }, [isThere]);
  return { showHint };
}
