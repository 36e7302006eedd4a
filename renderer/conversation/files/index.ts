/** Files that agents have made: their cards below replies, the automatic opening, and the list of a thread's files. */
export { useAutoOpenDeliveredFile } from "./auto-open.ts";
export { CoWritingFile } from "./cards/co-writing-file.tsx";
export { TurnFiles } from "./cards/turn-files.tsx";
export { FileContextMenu } from "./file-menu.tsx";
export { collectGeneratedFiles } from "./generated-files.ts";
export { FilePane, FilesButton } from "./list/file-list-places.tsx";
export { useShownTab } from "./shown-file.ts";
