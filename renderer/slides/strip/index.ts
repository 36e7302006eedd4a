export { Strip } from "./strip.tsx";
export { STRIP_WIDTH } from "./width.ts";
