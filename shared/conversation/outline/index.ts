/** Outlines of presentations, page by page. */
export {
  arrangeOutlinePages,
  type OutlinePage,
  type OutlinePageReference,
  outlineIntroduction,
  outlinePages,
  rewriteOutlinePageTitle,
} from "./outline-text.ts";
