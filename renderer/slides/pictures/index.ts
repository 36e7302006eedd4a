/** Pictures: inserting and capturing them, cropping, and giving them another image. */
export { captureScreen } from "./capture.ts";
export { CropLayer } from "./crop-layer.tsx";
export { allowPictureDrop, dropPictures } from "./drop.ts";
export { insertAudio, insertVideo } from "./insert-media.ts";
export { insertPicture, insertPictureFile } from "./insert-picture.ts";
export { PICTURE_ENTRIES, PICTURE_TAB } from "./picture-tab.ts";
export { naturalSize } from "./placement.ts";
export { RecordingBar, recordScreen } from "./recording.tsx";
