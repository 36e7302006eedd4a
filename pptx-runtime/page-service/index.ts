/**
 * The slides API service. It handles a page's calls by reading from the workspace, applying ops, or calling the host.
 */
export { addElementOp, deleteElementOp, editTransformOp, shapeAdjustOp } from "./edit-ops.ts";
export { SlidesApiRequestError } from "./errors.ts";
export { HistoryBatches, type HistoryBatchReceipt } from "./history-batches.ts";
export { STREAMED_RESOURCE_PREFIX } from "./picture-sources.ts";
export type {
  EmbeddedMedia,
  FetchedImage,
  NaturalSize,
  PickedFile,
  PlatformMethod,
  PlatformRequest,
  SlidesApiCallContext,
  SlidesApiPlatform,
} from "./platform.ts";
export {
  createSlidesApiHandlerRegistry,
  invokeSlidesApiHandler,
  type SlidesApiDispatch,
  type SlidesApiHandler,
  type SlidesApiHandlerRegistry,
} from "./registry.ts";
export { SlidesApiService, type SlidesApiServiceOptions } from "./slides-api-service.ts";
export { batchOf, createdIds, describeTransaction } from "./transactions.ts";
