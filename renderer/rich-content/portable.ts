/** A second face, for a page that wants text alone and none of the libraries behind charts, diagrams and formulas. */
export { InertMarkdown } from "./markdown/inert-markdown.tsx";
