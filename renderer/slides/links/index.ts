export { editLink } from "./commands.tsx";
