import { renderAsync } from "docx-preview";
import { askWorker, WorkerFailure } from "../../rich-content/index.ts";
import { t } from "../texts.ts";
import { CLASS_PREFIX, fillDocxToc } from "./contents.ts";
import type { WordEffort } from "./effort.worker.ts";

const LOOKING_MS = 30_000;

const OPTIONS = {
  className: CLASS_PREFIX,
  // An alt chunk is a whole web page, scripts included.
  renderAltChunks: false,
  // Object URLs would never be given back.
  useBase64URL: true,
};

/** Only a page can lay a document out, and then does nothing else. So a worker first sees how much there is to it. */
async function effortOf(bytes: ArrayBuffer, signal: AbortSignal): Promise<WordEffort> {
  const worker = new Worker(new URL("./effort.worker.ts", import.meta.url), { type: "module" });
  return askWorker<WordEffort>(worker, bytes, { ms: LOOKING_MS, signal }).catch((failure) => {
    signal.throwIfAborted();
    return failure instanceof WorkerFailure && failure.isLate ? { isLarge: true, text: "" } : { isLarge: false };
  });
}

/**
 * The document's pages with their styles, in no page yet. Its links lead to its own places or to the web. Of one that
 * is too large for that, only its words.
 */
export async function renderWordDocument(bytes: ArrayBuffer, signal: AbortSignal): Promise<HTMLElement | string> {
  const effort = await effortOf(bytes, signal);
  if (effort.isLarge) return effort.text || Promise.reject(new Error(t.tooLarge()));
  const root = document.createElement("main");
  try {
    await renderAsync(bytes, root, undefined, OPTIONS);
  } catch (cause) {
    throw new Error(t.badWord(), { cause });
  }
  for (const link of root.querySelectorAll("a")) {
    if (!/^(#|https?:\/\/)/i.test(link.getAttribute("href") ?? "")) link.removeAttribute("href");
  }
  fillDocxToc(root);
  return root;
}
