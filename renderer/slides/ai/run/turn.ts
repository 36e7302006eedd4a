/** A turn in progress, and how it is kept once it is over. */
import type { ChatMessage, RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import type { AiRequest, Attachment, Checkpoint, Scope, ToolLine } from "../store.ts";

export interface Turn {
  readonly request: AiRequest;
  readonly userText: string;
  readonly userMessageId: string;
  readonly assistantMessageId: string;
  readonly attachments: readonly Attachment[];
  readonly scope: Scope | undefined;
  /** The slide on which the request was made. */
  readonly slideIndex: number;
  /** The id of the slide on the stage, for as long as nobody but this turn has chosen another. */
  watchedSlide: string | undefined;
  textTargetIds: readonly string[];
  /** The queue's items. Their elements, like those in `mutatedIds`, are named by their lasting ids. */
  readonly queueItems?: readonly { readonly key: string; readonly targetIds: readonly string[] }[];
  readonly startedAt: number;
  /** What the model has said in its latest answer. */
  streamed: string;
  readonly tools: ToolLine[];
  readonly mutatedIds: Set<string>;
  /** The lasting ids of elements that came with new entries of rows, without the model having drawn them. */
  readonly companionIds: Set<string>;
  /** By id, the slides that the turn has changed, as they were before. Those that it has added were empty. */
  readonly foundSlides: Map<string | undefined, RenderSlide>;
  /** The way back to the deck as it was before. Null if the deck has changed and there is none. */
  checkpoint?: Checkpoint | null;
}

const MAX_STORED_TEXT = 32_000;
const MAX_STORED_TOOLS = 128;

/** Shortens a text to what the store accepts. With a longer one, it would refuse the whole turn. */
function storable(text: string): string {
  if (text.length <= MAX_STORED_TEXT) return text;
  return `${text.slice(0, MAX_STORED_TEXT - 1).replace(/[\uD800-\uDBFF]$/, "")}…`;
}

export function storedMessages(turn: Turn, finalText: string): ChatMessage[] {
  const attachments = turn.attachments.map(({ name, ext, sizeBytes }) => ({ name, ext, sizeBytes }));
  const tools = turn.tools.slice(0, MAX_STORED_TOOLS);
  return [
    {
      messageId: turn.userMessageId,
      role: "user",
      text: storable(turn.userText),
      ...(attachments.length > 0 && { attachments }),
    },
    {
      messageId: turn.assistantMessageId,
      role: "assistant",
      text: storable(finalText),
      ...(tools.length > 0 && { tools }),
    },
  ];
}

/** An item is done when the turn has changed every one of its elements. */
export function doneQueueKeys({ queueItems = [], mutatedIds }: Pick<Turn, "queueItems" | "mutatedIds">): string[] {
  return queueItems.filter(({ targetIds }) => targetIds.every((id) => mutatedIds.has(id))).map(({ key }) => key);
}
