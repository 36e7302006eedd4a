/** The interface of the sidecar for other code. The process itself is started by `main.ts`. */
export type {
  AnswerMessage,
  BuildRequest,
  BuiltSave,
  OpenedSession,
  OpenRequest,
  RequestMessage,
  SidecarAnswer,
  SidecarMethod,
  SidecarRequest,
  UncheckedSave,
} from "./protocol.ts";

/** Writes workbooks as text for a model. The module is large, so it is loaded on demand. */
export const loadWorkbookText = () => import("./workbook-text/workbook-text.ts");

/** Reads the first cells of a workbook, for previews. */
export const loadSeenCells = () => import("./seen-cells.ts");
