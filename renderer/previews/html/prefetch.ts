/**
 * Prepares a page while the pointer is over its name. The result is shown until the preview has read the page itself.
 */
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

/** Event handlers for an item in a list of files. */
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
