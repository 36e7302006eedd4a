import type { Root } from "hast";
import { memo } from "react";
import { classNames } from "../../ui-kit/index.ts";
import { BlockView, type Elements } from "./block-view.tsx";
import styles from "./markdown.module.css";

interface MarkdownTreeProps {
  readonly tree: Root;
  /** The components, usually `MARKDOWN_ELEMENTS` with some replacements. */
  readonly elements: Elements;
  readonly className?: string;
}

/** Renders a tree that was parsed and changed before. */
export const MarkdownTree = memo(({ tree, elements, className }: MarkdownTreeProps) => (
  <div className={classNames(styles.markdown, className)} data-markdown="">
    {tree.children.map((node, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no ids
      <BlockView key={index} node={node} elements={elements} />
    ))}
  </div>
));
