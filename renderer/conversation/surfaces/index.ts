/** Editors that the main process lays over the page, whatever they edit. The page gives them a slot. */
export { awaitAskedFile } from "./asked-file.ts";
export { handleOf, isClosingDocument, isResident, SurfaceClient, SurfaceRefusal, unaskedOpening } from "./client.ts";
export { followPurges, tryClosing } from "./closing.ts";
export type { DocumentEditors } from "./document-editors.ts";
export { describeEditorView } from "./in-view.ts";
export { OpenElsewhere } from "./open-elsewhere.tsx";
export { fileKey, SurfaceOpenings } from "./openings.ts";
export { followFiles, openOwnFile } from "./own-files.ts";
export { SurfaceOpening, SurfaceView } from "./surface-view.tsx";
export { EDITOR_TEXTS } from "./texts.ts";
