/** How the pages of a presentation are planned. */
export {
  arrangeOutlinePages,
  type OutlinePage,
  type OutlinePageReference,
  outlineIntroduction,
  outlinePages,
  rewriteOutlinePageTitle,
} from "./outline-text.ts";
