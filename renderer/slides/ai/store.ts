/** What the panel shows. It outlasts the pane, so that a run goes on while another pane is open. */
import { create } from "zustand";
import type { AttachmentAddResult, ChatBinding, ChatMessage } from "../../../pptx-runtime/contract/index.ts";
import type { CellRange, ElementReference } from "../editor/index.ts";

export type Attachment = AttachmentAddResult["accepted"][number];
export type ToolLine = NonNullable<ChatMessage["tools"]>[number];

/** Elements of one slide, which are found again after edits. */
export interface Scope extends ElementReference {
  readonly slideId: string | undefined;
}

/** What is selected when a person makes a request. It tells the model what "this" is, and doesn't limit the request. */
export interface Selection {
  readonly elements: Scope | undefined;
  /** The chosen cells of the selected table. */
  readonly cells?: CellRange | undefined;
  /** The words that are meant in the open text. */
  readonly words?: string | undefined;
  /** The slides that are selected in the strip, if there are several. */
  readonly slideIds?: readonly (string | undefined)[];
}

export interface QueueItem {
  readonly key: string;
  readonly instruction: string;
  readonly scope: Scope;
  /** What is meant within the element, for the model. */
  readonly part: string;
}

export interface AiRequest {
  readonly instruction: string;
  /** The text that the chat shows in place of the instruction. */
  readonly displayText?: string;
  readonly attachments?: readonly Attachment[];
  readonly selection?: Selection;
  /** The only elements that the request may change. It may change everything if this is undefined. */
  readonly scope?: Scope | undefined;
  /** The items of the queue that the request is for. */
  readonly items?: readonly QueueItem[];
}

/** The way back to the deck as it was before a run. */
export interface Checkpoint {
  readonly snapshotId: number;
  /** The document's revision after the run's last edit. Null if others have edited in between. */
  readonly revision: number | null;
}

export interface ShownMessage extends ChatMessage {
  readonly streaming?: boolean;
  /** The tool that is running. */
  readonly activity?: string | undefined;
  /** Whether the provider is busy, so that the request will be repeated. */
  readonly isWaiting?: boolean;
  /** The reason why the answer is incomplete. */
  readonly notice?: string | undefined;
  readonly error?: string;
  readonly needsSettings?: boolean;
  readonly retry?: AiRequest | undefined;
  readonly checkpoint?: Checkpoint | undefined;
  readonly takenBack?: boolean;
}

export interface DeckStyle {
  readonly name: string;
  readonly topic: string;
  readonly styleSkill: string;
}

interface AiState {
  readonly chat: ChatBinding | null;
  readonly messages: readonly ShownMessage[];
  readonly busy: boolean;
  readonly draft: string;
  /** The attachments of the draft. */
  readonly attachments: readonly Attachment[];
  /** The selected elements to which the person has limited requests. The limit ends with their selection. */
  readonly limit: Scope | undefined;
  readonly queue: readonly QueueItem[];
  readonly style: DeckStyle | null;
  readonly usesConversationModel: boolean;
}

export const useAi = create<AiState>(() => ({
  chat: null,
  messages: [],
  busy: false,
  draft: "",
  attachments: [],
  limit: undefined,
  queue: [],
  style: null,
  usesConversationModel: false,
}));

/** Removes what was sent from the box. What has been added meanwhile belongs to the next request. */
export function removeSent(sent: Pick<AiState, "draft" | "attachments">): void {
  useAi.setState(({ draft, attachments }) => ({
    draft: draft.startsWith(sent.draft) ? draft.slice(sent.draft.length) : draft,
    attachments: attachments.filter((attachment) => !sent.attachments.includes(attachment)),
  }));
}

export function updateMessage(id: string, changes: Partial<ShownMessage>): void {
  useAi.setState(({ messages }) => ({
    messages: messages.map((message) => (message.messageId === id ? { ...message, ...changes } : message)),
  }));
}
