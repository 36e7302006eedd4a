/** The methods for opening, saving, exporting and printing. */
import { z } from "zod";
import {
  args,
  bodyText,
  emptyArgs,
  encodedBytes,
  filePath,
  fitWidth,
  flag,
  label,
  list,
  positive,
  record,
  voidResult,
} from "../../records/index.ts";
import { PRINT_LAYOUTS, PRINT_ORIENTATIONS } from "../print/layouts.ts";
import { openResult, operationResult, saveResponse } from "../results.ts";
import { method, onPlatform } from "./entry.ts";

const OPENING = ["mutation", "binding", "notInBatch"] as const;
const EXPORTING = ["notInBatch", "notInMaster"] as const;

const pageSide = positive.max(100_000);
const pageSize = { widthPx: pageSide, heightPx: pageSide };

/** Adds the pictures of the slides, which are either part of the call or were sent to the main process before. */
function withPages<Fields extends z.ZodRawShape>(fields: Fields) {
  return z.union([
    args(record({ ...fields, pngsBase64: list(encodedBytes).min(1) })),
    args(record({ ...fields, streamToken: label })),
  ]);
}

export const FILES = {
  openPptx: onPlatform(args(fitWidth), openResult.nullable(), ...OPENING),
  openPptxPath: onPlatform(args(filePath, fitWidth), openResult.nullable(), ...OPENING),
  consumePendingOpen: onPlatform(args(fitWidth), openResult.nullable(), ...OPENING),
  newBlank: onPlatform(args(fitWidth), openResult.nullable(), ...OPENING),
  getRecentFiles: onPlatform(emptyArgs, list(filePath, 100)),

  save: method(emptyArgs, saveResponse, "notInBatch"),
  /** Saves under another name. The argument is the suggestion for it. */
  saveAs: onPlatform(args(label), saveResponse, "notInBatch"),
  setAutoSavePref: onPlatform(args(flag), voidResult, "oneWay"),
  reportCloseSaveResult: onPlatform(args(flag), voidResult, "oneWay"),

  pickExportDir: onPlatform(emptyArgs, filePath.nullable(), ...EXPORTING),
  exportImages: onPlatform(
    withPages({ dir: filePath, baseName: label }),
    record({ ...operationResult.shape, paths: list(filePath).optional() }),
    ...EXPORTING,
  ),
  pickExportPdfPath: onPlatform(args(label), filePath.nullable(), ...EXPORTING),
  exportPdf: onPlatform(
    withPages({ filePath, ...pageSize }),
    record({ ...operationResult.shape, path: filePath.optional() }),
    ...EXPORTING,
  ),
  printSlides: onPlatform(
    withPages({
      ...pageSize,
      layout: z.enum(PRINT_LAYOUTS).optional(),
      notes: list(bodyText).optional(),
      orientation: z.enum(PRINT_ORIENTATIONS).optional(),
      frame: flag.optional(),
    }),
    operationResult,
    ...EXPORTING,
  ),
};
