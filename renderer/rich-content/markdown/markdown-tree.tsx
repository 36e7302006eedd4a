import type { Root } from "hast";
import { memo } from "react";
import { classNames } from "../../ui-kit/index.ts";
import { BlockView, type Elements } from "./block-view.tsx";
import styles from "./markdown.module.css";

interface MarkdownTreeProps {
  readonly tree: Root;
  /** `MARKDOWN_ELEMENTS`, with some of one's own in their place. */
  readonly elements: Elements;
  readonly className?: string;
}

/** For whoever parses a whole text and works on its tree before it is drawn. */
export const MarkdownTree = memo(({ tree, elements, className }: MarkdownTreeProps) => (
  <div className={classNames(styles.markdown, className)} data-markdown="">
    {tree.children.map((node, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a block has nothing but its place
      <BlockView key={index} node={node} elements={elements} />
    ))}
  </div>
));
