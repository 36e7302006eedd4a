/** An agent as the loop takes it: its prompt and tools, its model, its memory, and what it tells. */
export { type LoopSetup, loopSetup } from "./loop-setup.ts";
export { identityOf, ownFolderNote } from "./prompt.ts";
export { replyEvents, shortened } from "./reply-events.ts";
export { type AgentContext, agentSkill, type Offer, skillWith } from "./skill.ts";
