/** Files made of what was said. */
export { ExportMenu } from "./export-menu.tsx";
