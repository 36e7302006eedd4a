/** Exports for pages that only need text. They don't include the libraries for charts, diagrams and formulas. */
export { InertMarkdown } from "./markdown/inert-markdown.tsx";
