export { Strip } from "./strip.tsx";
export { useStripWidth } from "./width.ts";
