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

/**
 * The maximum nesting. More is never intended, but a model that repeats itself can write thousands of levels, which
 * take the parser minutes.
 */
const MAX_NESTED = 100;
const MARK = /[ \t]*(?:>|[-+*][ \t]|\d{1,9}[.)][ \t]|\[\^[^\]\s]+\]:)/.source;
const ENDLESS = new RegExp(`^(?![-*_ \\t]*$)((?:${MARK}){${MAX_NESTED}})(?=${MARK})`, "gm");

/** Replacements for the last character of such a line. Each has the same length and a similar look, but no meaning. */
const HARMLESS: Readonly<Record<string, string>> = { " ": "\u00a0", "\t": "\u00a0", ">": "›", ":": "：" };

const CODE = /```[\s\S]*?```|~~~[\s\S]*?~~~|(?:```|~~~)[\s\S]*|`[^`\n]+`/;
/** Matches `\[…\]` with a mathematical character on lines of its own. `\[1\]` is an escaped citation. */
const DISPLAY = /(?<=^[ \t>]{0,12})\\\[(?=[\s\\]|.*[=^_{])((?:(?!\n\s*\n|\\\[[^\d])[^`$])+?)\\\](?=[ \t\r]*$)/;
/** Matches `\(…\)` except in the target of a link, where brackets can also be escaped. */
const INLINE = /(?<!\\|\]\([^\s)]{0,200})\\\(((?:(?!\\[()])[^`$\n])+)\\\)/;
const FORMULA = new RegExp([CODE, DISPLAY, INLINE].map(({ source }) => source).join("|"), "gm");

const LINK_TARGET = new RegExp(
  `${CODE.source}|${/(?<=\]\()((?:[^<>"()\n]|\([^<>"()\n]{0,100}\)){1,300})(?=\))/.source}`,
  "g",
);
const SPACED_FILE = /^\S.* .*\.[a-z\d]{1,5}$/i;
/** Replaces spaces in link targets. This private character doesn't occur in texts. */
const JOINT = "\uE000";

export interface Dialect {
  parse(source: string): Root;
  toHtmlTree(tree: Root): HtmlTree;
}

/**
 * Web addresses in plain text are found when the text is rendered, since the parser would include Chinese characters
 * that follow.
 */
function remarkOwnSyntax(this: Processor) {
  const data = this.data();
  data.micromarkExtensions?.push(DOLLAR_MATH, {
    disable: { null: ["protocolAutolink", "wwwAutolink", "emailAutolink"] },
  });
  data.micromarkExtensions?.push(withShallowSpans(data.micromarkExtensions.flat()));
  data.fromMarkdownExtensions = data.fromMarkdownExtensions?.flat().filter(({ enter }) => !enter?.literalAutolink);
}

/** The plugins handle raw HTML, before and after the Markdown tree is converted to HTML. */
export function createDialect(before: PluggableList, after: PluggableList = []): Dialect {
  const processor = unified()
    .use(remarkParse)
    // Otherwise "3~5 天，7~8 天" would be struck through.
    .use(remarkGfm, { singleTilde: false })
    // Standard Markdown doesn't make `**注意（重要）**正文` bold, since there is no space after it.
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

/**
 * Many models write formulas as `\(x\)` and `\[x\]`. The length of the text doesn't change, so that offsets remain
 * valid.
 */
function bracketsToDollars(text: string): string {
  if (!/\\[[(]/.test(text)) return text;
  return text.replace(FORMULA, (code, display?: string, inline?: string) => {
    const tex = display ?? inline;
    return tex === undefined ? code : `$$${tex}$$`;
  });
}

/** Models write file names with spaces into links, which standard Markdown would treat as text. */
const joinedTargets = (text: string): string =>
  text.replace(LINK_TARGET, (found, target = "") => (SPACED_FILE.test(target) ? target.replaceAll(" ", JOINT) : found));

function withSpaces(tree: Root): Root {
  visit(tree, ["link", "image"], (node) => {
    if ("url" in node) node.url = node.url.replaceAll(JOINT, " ");
  });
  return tree;
}

/**
 * Limits the nesting of quotes and lists within a line, and of pictures within a paragraph. The length of the text
 * doesn't change, so that offsets remain valid.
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
