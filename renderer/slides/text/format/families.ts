/** The typefaces on this computer and in the deck. */
import { api, editor } from "../../editor/index.ts";
import { fontUsage } from "../model/font-usage.ts";

let installed: Promise<string[]> | undefined;

/** The installed typefaces. They are only determined on demand, since every font file has to be read. */
export function installedFamilies(): Promise<string[]> {
  installed ??= api.installedFontFamilies().then((names) => names.toSorted(new Intl.Collator("zh").compare));
  return installed;
}

/** The typefaces of the deck's text. */
export function usedFamilies(): string[] {
  const { slides } = editor.getState();
  const used = slides.flatMap(({ nodes, scale }) => nodes.flatMap((node) => fontUsage(node, scale)));
  return [...new Set(used.map(({ font }) => font.fontFamily))];
}
