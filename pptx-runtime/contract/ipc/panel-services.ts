/**
 * The requests of the editor's AI panel to the main process: messages to the conversation, attachments and projects.
 */
import type { BindingIdentity } from "./binding.ts";

export { isPptxTranslationRequest, type PptxTranslationRequest } from "../../../shared/slide-translation/index.ts";
export {
  type AiPresetRequest,
  aiPresetRequestSchema,
} from "../../../shared/surfaces/index.ts";

/**
 * The common fields of requests to the conversation. An edit of a selection also has an `instruction`, and a preset the
 * fields of its request.
 */
export interface RelayRequest extends BindingIdentity {
  readonly viewEpoch: string;
  readonly requestId: string;
}

export interface RelayAnswer {
  readonly ok: boolean;
  readonly error?: string;
}

export interface AttachmentAddResult {
  /** The accepted files. `path` is the handle of an attachment and never a local path. */
  readonly accepted: readonly { path: string; name: string; ext: string; sizeBytes: number }[];
  readonly rejected: readonly string[];
}

type OrFailure<Fields> = ({ readonly ok: true } & Fields) | { readonly ok: false; readonly error: string };

export type AttachmentText = OrFailure<{ name: string; totalChars: number; offset: number; text: string }>;
export type AttachmentImage = OrFailure<{ base64: string; mime: string }>;

export interface ChatMessage {
  /** The id: "message:" and a UUID. */
  readonly messageId: string;
  readonly role: "user" | "assistant";
  readonly text: string;
  readonly attachments?: readonly { name: string; ext?: string; sizeBytes?: number }[];
  readonly tools?: readonly { name: string; summary: string; isError?: boolean }[];
}

export interface StoredChatMessage extends ChatMessage {
  readonly seq: number;
  readonly ts: string;
}

export interface ChatBinding {
  readonly projectId: string;
  readonly chatId: string;
}

export interface ChatProject {
  readonly id: string;
  readonly name: string;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly fileCount: number;
  readonly lastActiveAt: string;
  readonly isDefault: boolean;
}

export interface TimelineEntry {
  readonly documentRef: string;
  readonly fileName: string;
  readonly conversationId: string;
  readonly ts: string;
  readonly role: "user" | "assistant";
  readonly preview: string;
  readonly seq: number;
}
