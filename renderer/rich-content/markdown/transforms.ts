/** Corrections of a Markdown tree before it is converted to HTML. */
import type { Root } from "mdast";
import type { Processor } from "unified";
import { visit } from "unist-util-visit";

/**
 * The parser only accepts a closing `$$` on a line of its own. Models also write it directly after the formula, or
 * before other text.
 */
export function remarkDisplayMathTail(this: Processor) {
  return (tree: Root) =>
    visit(tree, "math", (node, index = 0, parent) => {
      const [tex = "", ...tail] = [node.meta, node.value].filter(Boolean).join("\n").split("$$");
      node.value = tex.trim();
      node.meta = null;
      const code = node.data?.hChildren?.[0];
      if (code?.type === "element") code.children = [{ type: "text", value: node.value }];
      if (tail.length === 0) return;
      const rest = this.parse(tail.join("$$")) as Root;
      visit(rest, (parsed) => {
        parsed.position = undefined;
      });
      parent?.children.splice(index + 1, 0, ...rest.children);
    });
}

/** Displays `$$x$$` on a single line as a separate formula, too. */
export function remarkOneLineDisplayMath() {
  return (tree: Root) =>
    visit(tree, "inlineMath", (node, _, parent) => {
      const { start, end } = node.position ?? {};
      const signs = (end?.offset ?? 0) - (start?.offset ?? 0) - node.value.length;
      if (signs < 4 || parent?.children.length !== 1 || parent.type !== "paragraph") return;
      node.data = { ...node.data, hProperties: { className: ["language-math", "math-display"] } };
    });
}

/** Shows HTML as text, except for `<br>`, which is the only way to write a line break in a table. */
export function remarkHtmlAsText() {
  return (tree: Root) =>
    visit(tree, "html", ({ value, position }, index = 0, parent) => {
      if (!parent) return;
      const isBlock = ["root", "blockquote", "listItem", "footnoteDefinition"].includes(parent.type);
      const inline = /^<br\s*\/?>$/i.test(value) ? { type: "break" as const } : { type: "text" as const, value };
      parent.children[index] = isBlock ? { type: "paragraph", children: [inline], position } : inline;
    });
}

const TAG_LIKE = /<\/?([a-z][^\s/>]*)(?:"[^"]*"|'[^']*'|[^"'<>])*>|<(?=\/?[a-z])/gi;

/** Keeps placeholders such as `<file_name>`, which can't be HTML elements, as text. */
export function remarkSanitizeIllegalHtmlTags() {
  return (tree: Root) =>
    visit(tree, "html", (node) => {
      node.value = node.value.replace(TAG_LIKE, (tag, name?: string) =>
        name && /^[a-z][a-z\d:.-]*$/i.test(name) ? tag : tag.replaceAll("<", "&lt;").replaceAll(">", "&gt;"),
      );
    });
}
