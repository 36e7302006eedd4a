/** The composer: the editor with its drafts and suggestions, the toolbar and the queue. */
export { useChipVocabulary } from "./chip-vocabulary.ts";
export { normalizeMentions, normalizeSkillPhrases } from "./clean-ups.ts";
export { Composer } from "./composer.tsx";
export { followDrafts, moveDraft, restoreDraft, saveDraftsForReload, stashDraft } from "./drafts.ts";
export { parsePromptTemplate, promptText } from "./editor/template.ts";
export { followInputHistory } from "./input-history.ts";
export { TASK_TYPES } from "./quick-actions/actions.ts";
export { chooseForSlides } from "./quick-actions/slides-choice.ts";
export { contextUsageOf } from "./toolbar/context-usage.tsx";
export { chooseAddressee, summonAgent, useSummonedAgentId } from "./use-addressee.ts";
export type { ComposerMessage } from "./use-sending.ts";
export { chooseWorkspace, settledWorkspace, useChosenWorkspace } from "./workspace/workspace-list.ts";
