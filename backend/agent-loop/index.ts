/** Sets up the loop of an agent: its prompt and tools, its model, its context, and its events. */
export { type LoopSetup, loopSetup } from "./loop-setup.ts";
export { identityOf, ownFolderNote } from "./prompt.ts";
export { replyEvents } from "./reply-events.ts";
export { type AgentContext, agentSkill, type Offer, skillWith } from "./skill.ts";
