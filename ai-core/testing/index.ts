/** A model for tests to talk to. Loads no Vitest, so the walk through the screens can use it too. */
export type { ReceivedRequest } from "./received.ts";
export { type ScriptedCall, type ScriptedReply, SIGNATURE } from "./replies.ts";
export { SCRIPTED_HOST, SCRIPTED_HOSTS, ScriptedModel, type ScriptStep } from "./scripted-model.ts";
