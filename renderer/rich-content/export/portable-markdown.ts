import { visit } from "unist-util-visit";
import { isPortableAddress } from "../addresses.ts";
import { CHAT_DIALECT } from "../markdown/dialect.ts";
import { words } from "./block-text.ts";

interface Edit {
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

interface Placed {
  readonly position?: { readonly start: { readonly offset?: number }; readonly end: { readonly offset?: number } };
}

const startOf = ({ position }: Placed) => position?.start.offset ?? 0;
const endOf = ({ position }: Placed) => position?.end.offset ?? 0;

/** Replaces links and pictures with local addresses by their text, since these don't work on other computers. */
export function withoutLocalAddresses(markdown: string): string {
  const edits: Edit[] = [];
  visit(CHAT_DIALECT.parse(markdown), (node) => {
    if (node.type !== "link" && node.type !== "image") return;
    if (isPortableAddress(node.url) || node.url.startsWith("data:")) return;
    const [from, to] = [startOf(node), endOf(node)];
    if (node.type === "image") edits.push({ from, to, text: words(`[${node.alt ?? ""}]`) });
    else {
      const [first, last] = [node.children[0], node.children.at(-1)];
      edits.push({ from, to: first ? startOf(first) : to, text: "" }, { from: last ? endOf(last) : to, to, text: "" });
    }
  });
  return edits
    .sort((one, other) => other.from - one.from)
    .reduce((text, edit) => text.slice(0, edit.from) + edit.text + text.slice(edit.to), markdown);
}
