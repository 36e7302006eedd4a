/** What agents have made: the cards under a reply, opening a delivery by itself, and the list of a thread's files. */
export { useAutoOpenDeliveredFile } from "./auto-open.ts";
export { CoWritingFile } from "./cards/co-writing-file.tsx";
export { TurnFiles } from "./cards/turn-files.tsx";
export { FileContextMenu } from "./file-menu.tsx";
export { collectGeneratedFiles } from "./generated-files.ts";
export { FilePane, FilesButton } from "./list/file-list-places.tsx";
export { useShownTab } from "./shown-file.ts";
