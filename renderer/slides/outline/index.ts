export { OutlineEntry, toggleOutline } from "./outline.tsx";
