/** Where a message is written: the editor, its drafts and suggestions, the toolbar and the queue. */

export { normalizeMentions, normalizeSkillPhrases } from "./clean-ups.ts";
export { Composer, type ComposerMessage } from "./composer.tsx";
export { followDrafts, saveDraftsForReload } from "./drafts.ts";
export { promptText } from "./editor/template.ts";
export { NEW_THREAD, type PendingChatInsert, setPendingChatInsert } from "./pending-insert.ts";
export { useChipVocabulary } from "./skills/chip-vocabulary.ts";
export { contextUsageOf } from "./toolbar/context-usage.tsx";
export { summonAgent, useSummonedAgentId } from "./use-addressee.ts";
export { chooseWorkspace, useWorkspaces } from "./workspace/workspace-list.ts";
