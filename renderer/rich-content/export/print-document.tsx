/** Converts a message to an HTML document for printing. It doesn't load any files. */
import type { Element, Root } from "hast";
import katex from "katex";
import katexStyles from "katex/dist/katex.min.css?inline";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { dataUrlOf } from "../data-url.ts";
import type { Elements } from "../markdown/block-view.tsx";
import { classesOf, codeLanguageOf, textOf } from "../markdown/html-tree.ts";
import { MarkdownTree } from "../markdown/markdown-tree.tsx";
import paperStyles from "./paper.css?inline";
import { PAPER_COLORS } from "./paper-colors.ts";

const COLOR_STYLES = `:root { ${Object.entries(PAPER_COLORS)
  .map(([name, color]) => `--${name}: ${color}`)
  .join("; ")} }\n`;

function Formula({ tex, displayMode }: { readonly tex: string; readonly displayMode: boolean }) {
  const html = katex.renderToString(tex, {
    displayMode,
    output: "html",
    throwOnError: false,
    errorColor: "inherit",
    strict: "ignore",
    maxSize: 20,
  });
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the library for formulas escapes its input
  return <span dangerouslySetInnerHTML={{ __html: html }} />;
}

const isMath = (node: Element | undefined) => classesOf(node).includes("language-math");

const ELEMENTS: Elements = {
  pre: ({ node, children }) =>
    codeLanguageOf(node) === "math" ? <Formula tex={textOf(node)} displayMode /> : <pre>{children}</pre>,
  code: ({ node, children }) =>
    isMath(node) ? (
      <Formula tex={textOf(node)} displayMode={classesOf(node).includes("math-display")} />
    ) : (
      <code>{children}</code>
    ),
};

/** Embeds the fonts for formulas, since a separate document can't load them. */
async function formulaStyles(): Promise<string> {
  // Removes alternative formats, which are only for older browsers.
  const styles = katexStyles.replace(/,\s*url\([^)]+\.(woff|ttf)\)\s*format\([^)]+\)/g, "");
  const addresses = new Set([...styles.matchAll(/url\(([^)]+\.woff2)\)/g)].map(([, address = ""]) => address));
  const fonts = await Promise.all(
    Array.from(addresses, async (address) => [address, await dataUrlOf(await (await fetch(address)).blob())] as const),
  );
  return fonts.reduce((whole, [address, font]) => whole.replaceAll(address, font), styles);
}

export async function buildPrintDocument(tree: Root, title: string): Promise<string> {
  const page = document.implementation.createHTMLDocument(title);
  const root = createRoot(page.body);
  flushSync(() => root.render(<MarkdownTree tree={tree} elements={ELEMENTS} />));
  const styles = page.createElement("style");
  styles.textContent = COLOR_STYLES + paperStyles + (page.querySelector(".katex") ? await formulaStyles() : "");
  page.head.append(styles);
  const html = `<!doctype html>${page.documentElement.outerHTML}`;
  root.unmount();
  return html;
}
