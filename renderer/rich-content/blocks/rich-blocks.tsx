import box from "../box.module.css";
import { t } from "../texts.ts";
import { ChoiceBlock } from "./choice-block.tsx";
import { groupInteractiveBlocks, type QuestionGroup } from "./choices.ts";
import { DiffBlock } from "./diff-block.tsx";
import type { RichBlock } from "./records.ts";
import {
  AudioBlock,
  CardBlock,
  ChecklistBlock,
  FileBlock,
  HtmlWidgetBlock,
  MediaGalleryBlock,
} from "./simple-blocks.tsx";

const idOf = (item: RichBlock | QuestionGroup) => ("grouped" in item ? item.blocks[0]?.id : item.id);

function RichBlockView({ block, messageId }: { block: RichBlock | QuestionGroup; messageId: string }) {
  const replyKey = `choice:${messageId}:${idOf(block)?.slice(0, 100)}`;
  if ("grouped" in block) return <ChoiceBlock questions={block.blocks} replyKey={replyKey} />;
  switch (block.kind) {
    case "interactive":
      return <ChoiceBlock questions={[block]} replyKey={replyKey} />;
    case "card":
      return <CardBlock block={block} />;
    case "diff":
      return <DiffBlock block={block} />;
    case "checklist":
      return <ChecklistBlock block={block} />;
    case "media_gallery":
      return <MediaGalleryBlock block={block} />;
    case "audio":
      return <AudioBlock block={block} />;
    case "html_widget":
      return <HtmlWidgetBlock block={block} />;
    case "file":
      return <FileBlock block={block} />;
    case "unknown":
      return <div className={box.notice}>{t.unknownBlock({ kind: block.givenKind })}</div>;
  }
}

export function RichBlocks({ blocks, messageId }: { blocks: readonly RichBlock[]; messageId: string }) {
  return groupInteractiveBlocks(blocks).map((block) => (
    <RichBlockView key={idOf(block)} block={block} messageId={messageId} />
  ));
}
