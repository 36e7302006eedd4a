/**
 * The main process's part of the slides editor's AI panel: models and their keys, tools, attachments, stored
 * conversations, generated pages and styles. It only knows the ids of views; `host/ai/` connects it to the editors.
 */
export { PptxAttachmentBroker } from "./attachments/attachment-broker.ts";
export { PptxConversationStore, UNTITLED_NAME } from "./conversations/conversation-store.ts";
export { PptxGeneratedPageBroker } from "./generated-page-broker.ts";
export { PinnedAiNetworkEgress } from "./network/egress.ts";
export { PptxAiHost } from "./service/ai-host.ts";
export type { AiMethod } from "./service/methods.ts";
export type { ModelLender } from "./service/state.ts";
export { PptxAiSettingsConflictError } from "./settings/settings.ts";
export { listStyleTemplates, loadStyleTemplate, saveStyleSidecar, saveStyleTemplate } from "./style-store.ts";
export { RestrictedBrwRunner } from "./tools/brw-runner.ts";
