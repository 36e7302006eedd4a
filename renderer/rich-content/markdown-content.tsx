import { lazy, memo, Suspense, useId, useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import { isSameJson } from "../../shared/index.ts";
import { ErrorBoundary } from "../ui-kit/index.ts";
import { Arriving } from "./arriving.tsx";
import { RichBlocks } from "./blocks/rich-blocks.tsx";
import styles from "./box.module.css";
import { useHost } from "./host.ts";
import { type TextOptions, TextOptionsContext } from "./inline/text-options.ts";
import { Markdown, type MarkdownProps } from "./markdown/markdown.tsx";
import { type Insert, layOutMessage } from "./text/message-layout.ts";
import { extractA2UIFallbackText } from "./text/payloads.ts";
import { t } from "./texts.ts";

export interface MarkdownContentProps extends TextOptions {
  readonly content: string;
  /** Shows blocks and surfaces. Otherwise they are hidden. */
  readonly parseRichContent?: boolean;
  readonly isStreaming?: boolean;
  /** The id with which answers and unfinished forms are stored. */
  readonly messageId?: string;
  readonly className?: string;
  /** Shows HTML in the text, after sanitising it. */
  readonly allowRawHtml?: boolean;
}

const Surfaces = lazy(() => import("./a2ui/surfaces.tsx"));

const MarkdownWithHtml = lazy(async () => {
  const { RAW_HTML_DIALECT } = await import("./markdown/raw-html.ts");
  return { default: (props: MarkdownProps) => <Markdown {...props} dialect={RAW_HTML_DIALECT} /> };
});

interface InsertViewProps {
  readonly insert: Insert;
  readonly payloads: readonly string[];
  readonly messageId: string;
}

function InsertView({ insert, payloads, messageId }: InsertViewProps) {
  const { hidesForms } = useHost();
  if (insert.kind === "arriving") return <Arriving />;
  if (insert.kind === "blocks") return <RichBlocks blocks={insert.blocks} messageId={messageId} />;
  const json = payloads[insert.payloadIndex] ?? "";
  const fallback = <div className={styles.notice}>{extractA2UIFallbackText(json) ?? t.cannotDraw()}</div>;
  if (hidesForms) return <div className={styles.notice}>{t.formHidden()}</div>;
  return (
    <ErrorBoundary logAs="[A2UI Error Boundary]" fallback={fallback} resetKey={payloads.length}>
      <Suspense fallback={<Arriving />}>
        <Surfaces payloads={payloads} index={insert.payloadIndex} messageId={messageId} fallback={fallback} />
      </Suspense>
    </ErrorBoundary>
  );
}

/** The message is parsed again for each new piece of text. The comparison avoids rendering unchanged inserts again. */
const KeptInsertView = memo(InsertView, isSameJson);

/** The content of a message. */
export const MarkdownContent = memo((props: MarkdownContentProps) => {
  const { content, parseRichContent, isStreaming, messageId, className, allowRawHtml, ...textOptions } = props;
  const ownId = useId();
  const options = useShallow((given: TextOptions) => given)(textOptions);
  const { text, inserts, payloads } = useMemo(
    () => layOutMessage(content, { parseRichContent, isStreaming }),
    [content, parseRichContent, isStreaming],
  );
  const markdown: MarkdownProps = {
    text,
    isStreaming,
    className,
    inserts: inserts.map((insert, index) => ({
      offset: insert.offset,
      element: (
        // biome-ignore lint/suspicious/noArrayIndexKey: a message only grows at its end
        <KeptInsertView key={`insert-${index}`} insert={insert} payloads={payloads} messageId={messageId ?? ownId} />
      ),
    })),
  };
  return (
    <TextOptionsContext value={options}>
      {allowRawHtml ? (
        <Suspense>
          <MarkdownWithHtml {...markdown} />
        </Suspense>
      ) : (
        <Markdown {...markdown} />
      )}
    </TextOptionsContext>
  );
});
