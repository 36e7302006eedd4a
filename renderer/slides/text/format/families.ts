/** The typefaces on this computer, and those in the deck. */
import { api, editor } from "../../editor/index.ts";
import { fontUsage } from "../model/font-usage.ts";

let installed: Promise<string[]> | undefined;

/** The installed typefaces. Reading them opens every font file, so it waits until somebody asks. */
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
