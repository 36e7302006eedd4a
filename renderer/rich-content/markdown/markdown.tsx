import type { ReactElement } from "react";
import { classNames } from "../../ui-kit/index.ts";
import { BlockView } from "./block-view.tsx";
import type { Dialect } from "./dialect.ts";
import { ELEMENTS, UnfinishedContext } from "./elements.tsx";
import styles from "./markdown.module.css";
import { AsWritten, OrAsWritten } from "./or-as-written.tsx";
import { useBlocks } from "./use-blocks.ts";

export interface MarkdownProps {
  readonly text: string;
  readonly isStreaming?: boolean;
  readonly dialect?: Dialect;
  /** Elements that are inserted before the first block at or after their offset, or else at the end. They need keys. */
  readonly inserts?: readonly { readonly offset: number; readonly element: ReactElement }[];
  readonly className?: string;
}

export function Markdown(props: MarkdownProps) {
  return (
    <OrAsWritten text={props.text} className={props.className}>
      <Drawn {...props} />
    </OrAsWritten>
  );
}

function Drawn({ text, isStreaming, dialect, inserts = [], className }: MarkdownProps) {
  const blocks = useBlocks(text, isStreaming, dialect);
  if (!blocks)
    return [<AsWritten key="" text={text} className={className} />, ...inserts.map(({ element }) => element)];
  const unfinished = isStreaming && !/(```|~~~)\s*$/.test(text.slice(-40)) ? blocks.at(-1) : undefined;
  const drawn = blocks.map((block) => ({
    offset: block.start,
    element: (
      <UnfinishedContext key={block.key} value={block === unfinished}>
        <BlockView node={block.node} elements={ELEMENTS} />
      </UnfinishedContext>
    ),
  }));
  return (
    <div className={classNames(styles.markdown, className)} data-markdown="">
      {[...inserts, ...drawn].sort((a, b) => a.offset - b.offset).map(({ element }) => element)}
    </div>
  );
}
