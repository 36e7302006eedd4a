/** The slides editor as a program of its own, without the conversation page. Each presentation has its own window. */
export { runStandaloneSlides } from "./standalone-slides.ts";
