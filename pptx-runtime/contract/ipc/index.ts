/**
 * The messages between a slides view's bridge script and the main process, and the functions that the bridge provides
 * to the page.
 */
export {
  type BindingIdentity,
  type DocumentBinding,
  type DocumentVersion,
  documentBindingSchema,
  isSameBinding,
  isViewEpoch,
} from "./binding.ts";
export * from "./channels.ts";
export * from "./controls.ts";
export * from "./direct-edits.ts";
export * from "./envelopes.ts";
export * from "./internal-bridge.ts";
export type * from "./page-api.ts";
export * from "./panel-services.ts";
export * from "./pictures.ts";
export * from "./public-calls.ts";
export * from "./router-channels.ts";
export * from "./sent-slides.ts";
export * from "./start-arguments.ts";
export * from "./streams.ts";
