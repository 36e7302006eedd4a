import { renderAsync } from "docx-preview";
import { t } from "../texts.ts";
import { CLASS_PREFIX, fillDocxToc } from "./contents.ts";

const OPTIONS = {
  className: CLASS_PREFIX,
  // An alt chunk is a whole web page, scripts included.
  renderAltChunks: false,
  // Object URLs would never be given back.
  useBase64URL: true,
};

/** The document's pages with their styles, in no page yet. Its links lead to its own places or to the web. */
export async function renderWordDocument(bytes: ArrayBuffer): Promise<HTMLElement> {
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
