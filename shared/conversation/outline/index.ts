/** Outlines of presentations, page by page. */
export {
  arrangeOutlinePages,
  type OutlinePage,
  outlineIntroduction,
  outlinePages,
  rewriteOutlinePageTitle,
} from "./outline-text.ts";
