/** The slides editor by itself: presentations in windows of their own, without the conversation shell. */
export { runStandaloneSlides } from "./standalone-slides.ts";
