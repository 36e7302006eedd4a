/**
 * Language models without any knowledge of office documents: the providers' protocols, the agent loop, and the
 * redaction of secrets. Pages import this module, so it doesn't use Node.js, and callers pass the HTTP client.
 *
 * An `AgentLoop` takes a skill (a prompt with tools) and a transport: `createIpcTransport` in a page, or
 * `createModelTransport` in a process that has the key.
 */
export * from "./attachment-rules.ts";
export * from "./framed-turn.ts";
export { AgentLoop } from "./loop/agent-loop.ts";
export { composeSkills } from "./loop/compose-skills.ts";
export type * from "./loop/contract.ts";
export { COMPLETED_VIA_TOOLS_TEXT } from "./loop/run.ts";
export type * from "./messages.ts";
export * from "./providers/addresses.ts";
export type { HttpClient } from "./providers/asking.ts";
export { GOOD_CONTEXT, MIN_CONTEXT, type ModelFailure, modelFailureIn } from "./providers/failures.ts";
export { asObject, asObjects, asText, isJsonObject } from "./providers/foreign-json.ts";
export { contextTooLong, contextTooSmall, ModelError } from "./providers/model-error.ts";
export { keepingPictures, PICTURE_DROPPED } from "./providers/pictures.ts";
export { ANYTHING, plainSchema } from "./providers/plain-schema.ts";
export type { ModelConnection, ModelEvent } from "./providers/protocol.ts";
export * from "./providers/provider-table.ts";
export { type StreamOptions, streamModel } from "./providers/stream-model.ts";
export { redactDurableValue } from "./redaction/durable-values.ts";
export { publicAiError, redactSensitiveText } from "./redaction/error-texts.ts";
export { sanitizeAgentPayload } from "./redaction/payloads.ts";
export { abbreviated, beginningOf, truncatedAtWords, wholeEnd } from "./text-size.ts";
export * from "./transports/ipc-transport.ts";
export { createModelTransport } from "./transports/model-transport.ts";
