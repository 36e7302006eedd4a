/** A page is assembled while the pointer rests on its name, and shown until the preview has read it for itself. */
import { useEffect, useRef } from "react";
import type { LocalFile } from "../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../shared/index.ts";
import type { CallBackend } from "../host.ts";
import { previewKindOf } from "../preview-kind.ts";
import { type AssembledPage, assemblePage } from "./assemble.ts";

const HOVER_MS = 300;
const IDLE_TIMEOUT_MS = 2000;
const KEPT_MS = 10_000;

const prefetched = new Map<string, AssembledPage>();

export function prefetchedPage(path: string): AssembledPage | undefined {
  return prefetched.get(path);
}

async function prefetchHtmlResources(call: CallBackend, file: LocalFile): Promise<void> {
  prefetched.set(file.path, await assemblePage(call, file));
  setTimeout(() => prefetched.delete(file.path), KEPT_MS);
}

/** Handlers for an item of a file list. */
export function useHtmlHoverPrefetch(call: CallBackend, file: LocalFile) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const prefetch = () => runUnobserved(() => prefetchHtmlResources(call, file));
  return {
    onPointerEnter() {
      if (previewKindOf(file.path) !== "html" || prefetched.has(file.path)) return;
      timer.current = setTimeout(() => requestIdleCallback(prefetch, { timeout: IDLE_TIMEOUT_MS }), HOVER_MS);
    },
    onPointerLeave: () => clearTimeout(timer.current),
  };
}
