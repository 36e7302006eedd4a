/** Stores pictures and media of an agent, so that ops can refer to them by id. */

import { isAbsolute } from "node:path";
import { z } from "zod";
import { readImageHeader } from "../../../machine/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { LOCAL_IMAGE_EXTENSIONS, resolveImageBytes } from "../files/image-sources.ts";
import { readAuthorizedFileBytes } from "../files/local-files.ts";
import { fail, ok } from "../framework/results.ts";
import { defineTool } from "../framework/tool.ts";
import type { ToolCall } from "../framework/tool-call.ts";

const MEDIA_EXTENSIONS = {
  video: ["mp4", "m4v", "mov", "webm", "avi"],
  audio: ["mp3", "wav", "m4a", "aac", "ogg"],
};

export const imageSourceSchema = z
  .string()
  .min(1)
  .describe(
    "A data: URL, a public https: URL, or an absolute local path inside the invocation's workspace; png, jpg, gif, bmp, webp or tif, at most 20 MB. A whole call is limited to 2 MB, so use data: only for small images.",
  );

export function imageFrom(source: string, { session }: ToolCall) {
  return resolveImageBytes(source, session.invocation?.scope, session.network);
}

export const registerAssetTool = defineTool({
  name: "register_asset",
  kind: "read",
  description:
    'Prepare an image without changing the deck. Returns its pixel size and an assetId to use in addPicture ops, as often as you like, or for the photo behind a page: setBackground {kind:"image",assetId}, which fills the page below its own elements and those of the layout. The id holds for this document and this MCP session only.',
  args: { kind: z.literal("image"), source: imageSourceSchema },
  async run({ kind, source }, call) {
    const documentId = call.adapter.documentId(call.capability);
    const { bytes, ext } = await imageFrom(source, call);
    if (!LOCAL_IMAGE_EXTENSIONS.includes(ext))
      throw new GuidedError("Unsupported image format; use png/jpg/gif/bmp/webp/tif.");
    const { width, height } = readImageHeader(bytes) ?? {};
    if (!width || !height) throw new GuidedError("Image dimensions could not be decoded.");
    const assetId = call.session.assets.register(
      { documentId, bytes, ext, kind },
      "Prepared images exceed the 256MB session budget; use smaller assets or a fresh MCP session.",
    );
    return ok(JSON.stringify({ assetId, kind, documentId, width, height, bytes: bytes.length, ext }));
  },
});

export const registerMediaTool = defineTool({
  name: "register_media",
  kind: "read",
  description:
    "Prepare a local video or audio file without changing the deck. Returns a mediaId to use in addMedia ops. The id holds for this document and this MCP session only.",
  args: {
    kind: z.enum(["video", "audio"]),
    source: z
      .string()
      .min(1)
      .describe(
        `An absolute path inside the invocation's workspace, at most 20 MB. Video: ${MEDIA_EXTENSIONS.video.join(", ")}. Audio: ${MEDIA_EXTENSIONS.audio.join(", ")}.`,
      ),
  },
  async run({ kind, source }, call) {
    const { invocation, assets } = call.session;
    if (!invocation || !isAbsolute(source)) {
      return fail("Media source needs an absolute path inside the authorized invocation workspace.");
    }
    const documentId = call.adapter.documentId(call.capability);
    const extensions = Object.values(MEDIA_EXTENSIONS).flat();
    const { bytes, ext } = await readAuthorizedFileBytes(source, invocation.scope, extensions, "media");
    if (!MEDIA_EXTENSIONS[kind].includes(ext)) throw new GuidedError(`${kind} media must use a compatible extension.`);
    const mediaId = assets.register(
      { documentId, bytes, ext, kind },
      "Prepared media exceeds the 256MB session budget.",
    );
    return ok(JSON.stringify({ mediaId, kind, documentId, bytes: bytes.length, ext }));
  },
});
