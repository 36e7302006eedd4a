/** What is put right in a Markdown tree before it becomes HTML. */
import type { Root } from "mdast";
import type { Processor } from "unified";
import { visit } from "unist-util-visit";

/** The parser closes a formula only at a `$$` alone on its line. Models also write it after the TeX, or before text. */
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

/** `$$x$$` on one line is meant to stand by itself, too. */
export function remarkOneLineDisplayMath() {
  return (tree: Root) =>
    visit(tree, "inlineMath", (node, _, parent) => {
      const { start, end } = node.position ?? {};
      const signs = (end?.offset ?? 0) - (start?.offset ?? 0) - node.value.length;
      if (signs < 4 || parent?.children.length !== 1 || parent.type !== "paragraph") return;
      node.data = { ...node.data, hProperties: { className: ["language-math", "math-display"] } };
    });
}

/** HTML is spelled out, but for `<br>`, which is the only way to break a line in a table. */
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

/** `<file_name>` is a placeholder in prose, and no element can have that name. */
export function remarkSanitizeIllegalHtmlTags() {
  return (tree: Root) =>
    visit(tree, "html", (node) => {
      node.value = node.value.replace(TAG_LIKE, (tag, name?: string) =>
        name && /^[a-z][a-z\d:.-]*$/i.test(name) ? tag : tag.replaceAll("<", "&lt;").replaceAll(">", "&gt;"),
      );
    });
}
