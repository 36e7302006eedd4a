import { memo, useDeferredValue } from "react";
import { MarkdownContent } from "../../rich-content/index.ts";
import { useSoughtHere } from "../threads/index.ts";
import styles from "./bubble.module.css";
import { t } from "./texts.ts";

const DEFERRED_LENGTH = 20_000;

interface TextBlockProps {
  readonly messageId: string;
  readonly content: string;
  readonly isStreaming: boolean;
}

/** Renders a text. Long ones follow a moment later, so that they don't hold up the rest of the page. */
export const TextBlock = memo(function TextBlock(props: TextBlockProps) {
  const isDue = useDeferredValue(true, props.content.length <= DEFERRED_LENGTH);
  const sought = useSoughtHere();
  if (isDue) return <MarkdownContent parseRichContent searchHighlightQuery={sought} {...props} />;
  return (
    <p role="status" aria-busy className={styles.deferred}>
      {t.loadingContent()}
    </p>
  );
});
