/** The Review tab: comments, and what the conversation's agents can be asked to do with the slides. */
export { CommentsPane } from "./comments.tsx";
export { REVIEW_TAB } from "./ribbon.ts";
export { editSelectionByAi } from "./selection-edit.tsx";
