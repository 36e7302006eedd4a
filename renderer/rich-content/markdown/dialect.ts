import type { Root as HtmlTree } from "hast";
import type { Root } from "mdast";
import remarkBreaks from "remark-breaks";
import remarkCjkFriendly from "remark-cjk-friendly";
import remarkGfm from "remark-gfm";
import remarkMath from "remark-math";
import remarkParse from "remark-parse";
import remarkRehype from "remark-rehype";
import { type PluggableList, type Processor, unified } from "unified";
import { visit } from "unist-util-visit";
import { DOLLAR_MATH } from "./dollar-math.ts";
import { withShallowSpans } from "./shallow-spans.ts";
import { remarkDisplayMathTail, remarkHtmlAsText, remarkOneLineDisplayMath } from "./transforms.ts";

/** Nobody means more, but a model that repeats itself writes thousands, on which the parser takes minutes. */
const MAX_NESTED = 100;
const MARK = /[ \t]*(?:>|[-+*][ \t]|\d{1,9}[.)][ \t]|\[\^[^\]\s]+\]:)/.source;
const ENDLESS = new RegExp(`^(?![-*_ \\t]*$)((?:${MARK}){${MAX_NESTED}})(?=${MARK})`, "gm");

/** What the last mark of such a line ends with, and what looks like it and is none. */
const HARMLESS: Readonly<Record<string, string>> = { " ": "\u00a0", "\t": "\u00a0", ">": "›", ":": "：" };

const CODE = /```[\s\S]*?```|~~~[\s\S]*?~~~|(?:```|~~~)[\s\S]*|`[^`\n]+`/;
/** On lines of its own and with a sign of mathematics in it, since `\[1\]` is an escaped citation. */
const DISPLAY = /(?<=^[ \t>]{0,12})\\\[(?=[\s\\]|.*[=^_{])((?:(?!\n\s*\n|\\\[[^\d])[^`$])+?)\\\](?=[ \t\r]*$)/;
/** Not in the target of a link, where brackets are escaped too. */
const INLINE = /(?<!\\|\]\([^\s)]{0,200})\\\(((?:(?!\\[()])[^`$\n])+)\\\)/;
const FORMULA = new RegExp([CODE, DISPLAY, INLINE].map(({ source }) => source).join("|"), "gm");

const LINK_TARGET = new RegExp(
  `${CODE.source}|${/(?<=\]\()((?:[^<>"()\n]|\([^<>"()\n]{0,100}\)){1,300})(?=\))/.source}`,
  "g",
);
const SPACED_FILE = /^\S.* .*\.[a-z\d]{1,5}$/i;
/** In place of a space. No text has it. */
const JOINT = "\uE000";

export interface Dialect {
  parse(source: string): Root;
  toHtmlTree(tree: Root): HtmlTree;
}

/** Bare addresses are found when words are drawn: the parser would take the Chinese after one for a part of it. */
function remarkOwnSyntax(this: Processor) {
  const data = this.data();
  data.micromarkExtensions?.push(DOLLAR_MATH, {
    disable: { null: ["protocolAutolink", "wwwAutolink", "emailAutolink"] },
  });
  data.micromarkExtensions?.push(withShallowSpans(data.micromarkExtensions.flat()));
  data.fromMarkdownExtensions = data.fromMarkdownExtensions?.flat().filter(({ enter }) => !enter?.literalAutolink);
}

/** The plugins say what becomes of raw HTML, before and after the tree turns into HTML. */
export function createDialect(before: PluggableList, after: PluggableList = []): Dialect {
  const processor = unified()
    .use(remarkParse)
    // "3~5 天，7~8 天" strikes nothing out.
    .use(remarkGfm, { singleTilde: false })
    // Plain Markdown leaves `**注意（重要）**正文` unbolded, since no blank follows.
    .use(remarkCjkFriendly)
    .use(remarkMath, { singleDollarTextMath: false })
    .use(remarkOwnSyntax)
    .use([remarkDisplayMathTail, remarkOneLineDisplayMath, ...before, remarkBreaks])
    .use(remarkRehype, { allowDangerousHtml: true, footnoteLabel: "脚注", footnoteBackLabel: "回到正文" })
    .use(after);
  return {
    parse: (source) => withSpaces(processor.parse(joinedTargets(withoutEndlessNesting(bracketsToDollars(source))))),
    toHtmlTree: (tree) => processor.runSync(tree),
  };
}

export const CHAT_DIALECT = createDialect([remarkHtmlAsText]);

/** Many models write `\(x\)` and `\[x\]`. The text keeps its length, so that offsets into it hold. */
function bracketsToDollars(text: string): string {
  if (!/\\[[(]/.test(text)) return text;
  return text.replace(FORMULA, (code, display?: string, inline?: string) => {
    const tex = display ?? inline;
    return tex === undefined ? code : `$$${tex}$$`;
  });
}

/** Names of files have spaces, and models write them into links as they are, which plain Markdown leaves as text. */
const joinedTargets = (text: string): string =>
  text.replace(LINK_TARGET, (found, target = "") => (SPACED_FILE.test(target) ? target.replaceAll(" ", JOINT) : found));

function withSpaces(tree: Root): Root {
  visit(tree, ["link", "image"], (node) => {
    if ("url" in node) node.url = node.url.replaceAll(JOINT, " ");
  });
  return tree;
}

/**
 * Ends the quotes and lists that one line opens within each other, and the pictures within a paragraph. The text keeps
 * its length, so that offsets hold.
 */
function withoutEndlessNesting(text: string): string {
  const flat = text.replace(ENDLESS, (marks) => marks.slice(0, -1) + HARMLESS[marks.slice(-1)]);
  let depth = 0;
  return flat.replace(/!\[|\]|\n\s*\n/g, (mark) => {
    if (mark === "![") return ++depth > MAX_NESTED ? "!［" : mark;
    depth = mark === "]" ? Math.max(0, depth - 1) : 0;
    return mark;
  });
}
