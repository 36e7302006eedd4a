/** Uploads, what a page may read and open, and the text of documents. */
export { documentText } from "./document-text.ts";
export { extensionOf, refuseImpossibleName, safeFileName } from "./file-name.ts";
export { mediaTypeOf } from "./file-response.ts";
export { entriesBelow, kindOf } from "./folder-walk.ts";
export { copyToInput, copyUnderFreeName, type Input, inputPath, placeUpload, shownPicture } from "./inputs.ts";
export { fileText } from "./kept-texts.ts";
export { isKnown, isMade, isOriginal, recordKnownContent, recordMadeFile, recordPieceRead } from "./made-files.ts";
export { closeRooms, makeFolder, newFileMode } from "./openness.ts";
export { liesIn, pathFrom, realLocation } from "./paths.ts";
export { reachFile } from "./reachable.ts";
export { readInThread } from "./read-in-thread.ts";
export { FILE_ROUTES, streamFile } from "./routes.ts";
export { liesInSiteFolder, oldestKeptRevision, revisionFolder, siteFolder } from "./site-places.ts";
export { PIECE_LENGTH, pieceOf } from "./text-piece.ts";
export { keepUpload } from "./uploads.ts";
