import type { Root as HtmlTree } from "hast";
import type { Root } from "mdast";
import remarkBreaks from "remark-breaks";
import remarkCjkFriendly from "remark-cjk-friendly";
import remarkGfm from "remark-gfm";
import remarkMath from "remark-math";
import remarkParse from "remark-parse";
import remarkRehype from "remark-rehype";
import { type PluggableList, type Processor, unified } from "unified";
import { bracketsToDollars } from "./bracket-math.ts";
import { DOLLAR_MATH } from "./dollar-math.ts";
import { withoutEndlessNesting } from "./nesting.ts";
import { withShallowSpans } from "./shallow-spans.ts";
import { remarkDisplayMathTail, remarkHtmlAsText, remarkOneLineDisplayMath } from "./transforms.ts";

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
    parse: (source) => processor.parse(withoutEndlessNesting(bracketsToDollars(source))),
    toHtmlTree: (tree) => processor.runSync(tree),
  };
}

export const CHAT_DIALECT = createDialect([remarkHtmlAsText]);
