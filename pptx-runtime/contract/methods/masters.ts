/** The methods for editing masters and layouts. They change the part that was opened last. */
import { z } from "zod";
import {
  args,
  editParagraphs,
  emptyArgs,
  filePath,
  fill,
  fitWidth,
  label,
  list,
  placement,
  plainStroke,
  record,
  sourceId,
} from "../../records/index.ts";
import { renderSlideWireSchemaV1 } from "../render/slide.ts";
import { renderSlideNullable as part, renderSlidesNullable } from "../results.ts";
import { edit, method } from "./entry.ts";

const masterItem = record({
  partPath: filePath,
  kind: z.enum(["master", "layout"]),
  name: label,
  slide: renderSlideWireSchemaV1,
});

export const MASTERS = {
  masterEnter: method(args(fitWidth), record({ items: list(masterItem) }).nullable(), "notInBatch"),
  masterOpen: method(args(filePath), part, "notInBatch"),
  masterClose: method(emptyArgs, renderSlidesNullable, "mutation", "notInBatch"),
  masterEditText: edit({ sourceId, paragraphs: editParagraphs }, part, "notInBatch"),
  masterEditTransform: edit({ sourceId, ...placement }, part, "notInBatch"),
  masterEditFill: edit({ sourceId, fill }, part, "notInBatch"),
  masterEditStroke: edit({ sourceId, stroke: plainStroke.nullable() }, part, "notInBatch"),
  masterDeleteElement: edit({ sourceId }, part, "notInBatch"),
};
