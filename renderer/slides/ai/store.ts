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
  /** Stands for the instruction in the chat. */
  readonly displayText?: string;
  readonly attachments?: readonly Attachment[];
  readonly scope?: Scope | undefined;
  /** The items of the queue that it serves. */
  readonly items?: readonly QueueItem[];
}

/** The way back to the deck as it was before a run. */
export interface Checkpoint {
  readonly snapshotId: number;
  /** The revision that the run's last edit left; null when others edited in between. */
  readonly revision: number | null;
}

export interface ShownMessage extends ChatMessage {
  readonly streaming?: boolean;
  /** The tool that is at work. */
  readonly activity?: string | undefined;
  /** Why the answer is not whole. */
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
  /** Those that go with the draft. */
  readonly attachments: readonly Attachment[];
  /** The selection, as `selectionKey` has it, that doesn't limit the next request. */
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

/** Takes out of the box what was in it when it was sent. What has been added meanwhile is for the next request. */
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
