/** The methods for the application around the editor, its fonts and the slide show. */
import {
  args,
  audienceWish,
  boundedString,
  byteArray,
  emptyArgs,
  flag,
  label,
  language,
  list,
  record,
  showInkEvent,
  showSyncState,
  theme,
  voidResult,
} from "../../records/index.ts";
import { onPlatform } from "./entry.ts";

const faceId = boundedString(512);

export const DESKTOP = {
  getLanguage: onPlatform(emptyArgs, language),
  getTheme: onPlatform(emptyArgs, theme),
  privateFontFaces: onPlatform(emptyArgs, list(record({ id: faceId, family: label, bold: flag, italic: flag }))),
  installedFontFamilies: onPlatform(emptyArgs, list(label)),
  privateFontData: onPlatform(args(faceId), byteArray.nullable()),

  setShowFullScreen: onPlatform(args(flag), voidResult),
  presenterStart: onPlatform(emptyArgs, record({ audience: flag }), "notInBatch", "notInMaster"),
  presenterSync: onPlatform(args(showSyncState), voidResult, "oneWay", "notInBatch"),
  presenterInk: onPlatform(args(showInkEvent), voidResult, "oneWay", "notInBatch"),
  presenterSwap: onPlatform(emptyArgs, flag, "notInBatch"),
  presenterEnd: onPlatform(emptyArgs, voidResult, "notInBatch"),
  audienceReady: onPlatform(emptyArgs, showSyncState.nullable()),
  audienceNav: onPlatform(args(audienceWish), voidResult, "oneWay"),
};
