import { memo } from "react";
import { classNames } from "../../ui-kit/index.ts";
import { BlockView, type Elements } from "./block-view.tsx";
import styles from "./markdown.module.css";
import { AsWritten, OrAsWritten } from "./or-as-written.tsx";
import { useBlocks } from "./use-blocks.ts";

const ELEMENTS: Elements = {
  img: ({ alt }) => alt,
  a: ({ children, href }) => (
    <>
      {children}
      {href && children !== href && ` (${href})`}
    </>
  ),
};

interface InertMarkdownProps {
  readonly text: string;
  readonly isStreaming?: boolean;
}

function Drawn({ text, isStreaming }: InertMarkdownProps) {
  const blocks = useBlocks(text, isStreaming);
  if (!blocks) return <AsWritten text={text} className={styles.narrow} />;
  return (
    <div className={classNames(styles.markdown, styles.narrow)}>
      {blocks.map(({ key, node }) => (
        <BlockView key={key} node={node} elements={ELEMENTS} />
      ))}
    </div>
  );
}

/**
 * Markdown for narrow panels, without pictures and links. Addresses are shown as text, so that the person can check and
 * copy them.
 */
export const InertMarkdown = memo((props: InertMarkdownProps) => (
  <OrAsWritten text={props.text} className={styles.narrow}>
    <Drawn {...props} />
  </OrAsWritten>
));
