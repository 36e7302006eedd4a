/** A scripted model for tests. It doesn't import Vitest, so the screenshots of the program can use it as well. */
export type { ReceivedRequest } from "./received.ts";
export { type ScriptedCall, type ScriptedReply, SIGNATURE } from "./replies.ts";
export { SCRIPTED_HOST, SCRIPTED_HOSTS, ScriptedModel, type ScriptStep } from "./scripted-model.ts";
