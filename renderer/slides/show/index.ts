/** Presenting: the show in the editor's page, the presenter's view, and the audience's page. */
export { startAudience } from "./audience.tsx";
export { SHOW_TAB, showFromCurrent } from "./commands.ts";
export { SlideShow } from "./slide-show.tsx";
