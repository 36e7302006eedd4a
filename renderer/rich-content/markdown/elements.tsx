/** The components with which the elements of a Markdown text are rendered. */
import type { ExtraProps } from "hast-util-to-jsx-runtime";
import {
  Children,
  type ComponentProps,
  createContext,
  createElement,
  lazy,
  type ReactNode,
  Suspense,
  useContext,
} from "react";
import { ErrorBoundary } from "../../ui-kit/index.ts";
import { Arriving } from "../arriving.tsx";
import { ChartFenceBlock } from "../fences/chart-block.tsx";
import { DiagramBlock } from "../fences/diagram-block.tsx";
import { SvgBlock } from "../fences/svg-block.tsx";
import { Picture } from "../images/picture.tsx";
import { InlineCode, Words } from "../inline/inline-text.tsx";
import { Link } from "../inline/links.tsx";
import { TextOptionsContext } from "../inline/text-options.ts";
import { t } from "../texts.ts";
import type { Elements } from "./block-view.tsx";
import { CodeBlockWithCopy } from "./code-block.tsx";
import { codeLanguageOf, textOf } from "./html-tree.ts";
import styles from "./markdown.module.css";

/** Whether a block is the last one of a text that is still arriving, and its closing fence is missing. */
export const UnfinishedContext = createContext(false);

const DRAWN_FENCES = new Map([
  ["echarts", ChartFenceBlock],
  ["svg", SvgBlock],
  ["mermaid", DiagramBlock],
]);

const CELL_MIN_EMS = 8;

const Typeset = lazy(() => import("./typeset.tsx"));

function Formula({ tex, display }: { readonly tex: string; readonly display: boolean }) {
  const source = <code className="language-math">{tex}</code>;
  return (
    <span className={display ? styles.formula : undefined}>
      <ErrorBoundary logAs="[Formula]" fallback={source} resetKey={tex}>
        <Suspense fallback={source}>
          <Typeset tex={tex} display={display} />
        </Suspense>
      </ErrorBoundary>
    </span>
  );
}

function Fence({ node }: ExtraProps) {
  const isUnfinished = useContext(UnfinishedContext);
  const language = codeLanguageOf(node);
  const source = textOf(node).replace(/\n$/, "");
  if (language === "math") return <Formula tex={source} display />;
  const Drawn = DRAWN_FENCES.get(language ?? "");
  if (!Drawn) return <CodeBlockWithCopy source={source} language={language} />;
  return isUnfinished ? <Arriving /> : <Drawn source={source} />;
}

const withWords = (children: ReactNode) =>
  Children.map(children, (child) => (typeof child === "string" && child.trim() ? <Words text={child} /> : child));

function wordsIn(tag: string) {
  return ({ node: _, children, ...rest }: ExtraProps & { children?: ReactNode }) =>
    createElement(tag, rest, withWords(children));
}

function Paragraph({ node: _, children, ...rest }: ComponentProps<"p"> & ExtraProps) {
  return (
    <p {...rest} className={useContext(TextOptionsContext).paragraphClassName}>
      {withWords(children)}
    </p>
  );
}

/**
 * Chinese text can wrap anywhere, so without a minimum width a wide table would have columns of one or two characters.
 */
function cell(tag: "td" | "th") {
  return ({ node, children, style, ...rest }: ComponentProps<"td"> & ExtraProps) => {
    const ems = [...textOf(node).slice(0, 20)].reduce((sum, letter) => sum + (letter < "\u2000" ? 0.6 : 1), 0);
    const minWidth = `${Math.min(Math.ceil(ems), CELL_MIN_EMS)}em`;
    return createElement(tag, { ...rest, style: { ...style, minWidth } }, withWords(children));
  };
}

const TEXT_TAGS = ["h1", "h2", "h3", "h4", "h5", "h6", "li", "strong", "em", "del", "span", "mark"];

export const ELEMENTS: Elements = {
  ...Object.fromEntries(TEXT_TAGS.map((tag) => [tag, wordsIn(tag)])),
  p: Paragraph,
  td: cell("td"),
  th: cell("th"),
  pre: Fence,
  a: ({ node: _, children, ...rest }) => <Link {...rest}>{withWords(children)}</Link>,
  img: ({ src = "", alt, title }) => <Picture url={src} alt={alt} title={title} />,
  input: ({ checked }) => (
    <input type="checkbox" checked={checked} disabled aria-label={checked ? t.done() : t.notDone()} />
  ),
  code: ({ node, className }) =>
    className?.includes("language-math") ? (
      <Formula tex={textOf(node)} display={className.includes("math-display")} />
    ) : (
      <InlineCode text={textOf(node)} />
    ),
  table: ({ children }) => (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus is needed for scrolling a wide table with the keyboard
    <div className={styles.tableFrame} tabIndex={0}>
      <table>{children}</table>
    </div>
  ),
};
