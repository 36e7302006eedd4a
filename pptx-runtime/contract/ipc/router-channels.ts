/** The messages that the router handles. Their names come from the table of public methods. */
import { PUBLIC_SLIDES_API_METHOD_MANIFEST, SLIDES_CHANNEL_PREFIX } from "../methods/manifest.ts";
import { CHANNELS_FROM_VIEW, PPTX_ATTACHMENT_CHANNELS, PPTX_PROJECT_CHANNELS } from "./channels.ts";

export const SLIDES_CONTROL_CHANNELS = {
  open: `${SLIDES_CHANNEL_PREFIX}open`,
  resume: `${SLIDES_CHANNEL_PREFIX}resume`,
  query: `${SLIDES_CHANNEL_PREFIX}query`,
  updateView: `${SLIDES_CHANNEL_PREFIX}update-view`,
  beginClose: `${SLIDES_CHANNEL_PREFIX}begin-close-access`,
  resolveClose: `${SLIDES_CHANNEL_PREFIX}resolve-close-access`,
  continueClose: `${SLIDES_CHANNEL_PREFIX}continue-close-access`,
  cancelClose: `${SLIDES_CHANNEL_PREFIX}cancel-close-access`,
} as const;

export const NATIVE_SLIDES_CONTROL_CHANNELS: readonly string[] = Object.values(SLIDES_CONTROL_CHANNELS);
export const NATIVE_SLIDES_API_CHANNELS = PUBLIC_SLIDES_API_METHOD_MANIFEST.map(({ channel }) => channel);
export const NATIVE_SLIDES_CHANNELS = [...NATIVE_SLIDES_CONTROL_CHANNELS, ...NATIVE_SLIDES_API_CHANNELS];

/** All channels that a view can use, for the `channels` of its bridge. */
export const SLIDES_BRIDGE_CHANNELS: readonly string[] = [
  ...NATIVE_SLIDES_CHANNELS,
  ...[CHANNELS_FROM_VIEW, PPTX_ATTACHMENT_CHANNELS, PPTX_PROJECT_CHANNELS].flatMap((group) => Object.values(group)),
];
