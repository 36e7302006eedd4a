export { VersionUpdate } from "./version-update.tsx";
