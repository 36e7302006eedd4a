/** What the panel shows. It outlasts the pane, so that a run goes on while another pane is open. */
import { create } from "zustand";
import type { AttachmentAddResult, ChatBinding, ChatMessage } from "../../../pptx-runtime/contract/index.ts";
import type { ElementReference } from "../editor/index.ts";

export type Attachment = AttachmentAddResult["accepted"][number];
export type ToolLine = NonNullable<ChatMessage["tools"]>[number];

/** The elements of one slide that a request may change. */
export interface Scope extends ElementReference {
  readonly slideId: string | undefined;
}

export interface QueueItem {
  readonly key: string;
  readonly instruction: string;
  readonly scope: Scope;
}

export interface AiRequest {
  readonly instruction: string;
  /** The text that the chat shows in place of the instruction. */
  readonly displayText?: string;
  readonly attachments?: readonly Attachment[];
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
  /** The selection that doesn't limit the next request, as `selectionKey` names it. */
  readonly waived: string;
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
  waived: "",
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
