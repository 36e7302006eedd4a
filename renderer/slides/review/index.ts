/** The Review tab: comments, and what the conversation's agents can be asked to do with the slides. */
export { CommentsPane } from "./comments.tsx";
export { RegionEdit, refineRegion } from "./region/region-edit.tsx";
export { REVIEW_TAB } from "./ribbon.ts";
