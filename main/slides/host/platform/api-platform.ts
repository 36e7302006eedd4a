/** Provides the host's functions to the API service. If no concern provides a method, the service refuses it. */
import { readFile } from "node:fs/promises";
import { sha256 } from "../../../../machine/index.ts";
import type { SlidesArgs } from "../../../../pptx-runtime/contract/index.ts";
import type { SlidesApiCallContext, SlidesApiPlatform } from "../../../../pptx-runtime/page-service/index.ts";
import type { SlidesApiAnswer } from "../../../../pptx-runtime/workspace/index.ts";
import { MIB, sumOf } from "../../../../shared/index.ts";
import { streamOwner } from "../../ipc/index.ts";
import { takeRecording } from "../capture/handlers.ts";
import { save } from "../documents/methods.ts";
import { pickInsertFile } from "../media/insert-file.ts";
import { downloadRemoteImage } from "../media/remote-image.ts";
import type { Caller } from "../messages/internal-handlers.ts";
import { issueMediaAddress } from "../playback/addresses.ts";
import type { SlidesHost } from "../state/host.ts";
import { requireEditor, requireEntry } from "../state/lookups.ts";
import type { DesktopMethod, PlatformCall, PlatformMethods } from "./methods.ts";

const MAX_STREAMED_IMAGE_BYTES = 64 * MIB;

/** Creates the platform. `getHost` is a function, since the host is created later, with this platform. */
export function createApiPlatform(getHost: () => SlidesHost, methods: PlatformMethods): SlidesApiPlatform {
  return {
    async invoke({ accessToken, context, ...request }) {
      if (!context) throw new Error(`${request.method} requires a bound editor window`);
      const call = { ...callerOf(getHost(), context), accessToken, context };
      if (request.method !== "save") return dispatch(methods, call, request);
      return { handled: true, value: await save(call) };
    },
    currentDocumentPath({ viewPageId }) {
      const file = getHost().editors.get(viewPageId)?.file;
      return file && !file.untitled ? file.path : "";
    },
    markClipboard: (kind) => getHost().clipboard.mark(kind),
    pickInsertFile(kind, context) {
      const caller = callerOf(getHost(), context);
      return kind === "recording" ? takeRecording(caller) : pickInsertFile(caller, kind);
    },
    issueMediaResource: (media, context) => issueMediaAddress(getHost(), media, context),
    fetchRemoteImage: (url) => downloadRemoteImage(getHost(), url),
    readGeneratedPages: (accessToken, markers, { viewPageId }) =>
      getHost().ai.generatedPages.consume(markers, viewPageId, accessToken),
    readStreamedResource: (token, _kind, context) => readStreamedImage(callerOf(getHost(), context), token),
  };
}

/** Finds the caller's editor. Throws if the call was made under an earlier binding of its view. */
function callerOf(host: SlidesHost, { viewPageId, viewToken }: SlidesApiCallContext): Caller {
  const editor = requireEditor(host, viewPageId);
  const entry = requireEntry(host, editor);
  if (entry.viewToken !== viewToken) throw new Error("The editor View is no longer active");
  return { host, editor, entry };
}

async function dispatch<Method extends DesktopMethod>(
  methods: PlatformMethods,
  call: PlatformCall,
  { method, args }: { readonly method: Method; readonly args: SlidesArgs<Method> },
): Promise<SlidesApiAnswer> {
  const provider = methods[method];
  return provider ? { handled: true, value: await provider(call, ...args) } : { handled: false };
}

async function readStreamedImage({ host, entry }: Caller, token: string): Promise<Uint8Array> {
  const { paths, sizes, hashes, release } = host.streams.acquire(token, streamOwner(host, entry), "image");
  try {
    if (sumOf(sizes) > MAX_STREAMED_IMAGE_BYTES) throw new Error("Display capture resource size is invalid");
    const pieces = await Promise.all(paths.map((path) => readFile(path)));
    if (pieces.some((piece, index) => sha256(piece) !== hashes[index])) {
      throw new Error("Display capture resource changed after admission");
    }
    return Buffer.concat(pieces);
  } finally {
    await release();
  }
}
