/** Pictures from files and the web that a view inserts into a workbook. */
import { readFile, stat } from "node:fs/promises";
import type { Unsubscribe } from "@quorvel/desktop";
import { fetchRemoteImageBytes, imageType } from "../../../machine/index.ts";
import { isOneOf, MIB } from "../../../shared/index.ts";
import {
  type LocalImageResult,
  localImageRequestSchema,
  type ScreenCaptureResult,
  type ScreenSourcesResult,
  screenCaptureRequestSchema,
  WORKBOOK_CHANNELS,
} from "../../../shared/workbook/index.ts";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { SheetsView } from "../state/view.ts";

const MAX_BYTES = 20 * MIB;

/** The type of a picture is determined by its content, not by its name. */
function asPicture(bytes: Buffer): LocalImageResult {
  const type = imageType(bytes);
  if (!isOneOf(type, ["png", "jpeg", "gif"])) throw new Error("Only PNG, JPEG and GIF pictures can be inserted.");
  if (bytes.length > MAX_BYTES) throw new Error("The picture is larger than 20 MB.");
  return { mediaType: `image/${type}`, base64: bytes.toString("base64") };
}

export async function readLocalImage(given: unknown): Promise<LocalImageResult> {
  const { path } = localImageRequestSchema.parse(given);
  const status = await stat(path);
  if (!status.isFile()) throw new Error("The path is not that of a picture.");
  if (status.size > MAX_BYTES) throw new Error("The picture is larger than 20 MB.");
  return asPicture(await readFile(path));
}

/** This channel has its own registration, since other views also need its handler. */
export function registerXlsxFetchImageIpc(): Unsubscribe {
  const { messages } = requireRuntime().options.app;
  return messages.handle(WORKBOOK_CHANNELS.fetchImage, async ({ page }, url) => {
    viewOf(page);
    if (typeof url !== "string") throw new Error("Invalid image URL.");
    const image = await fetchRemoteImageBytes(url);
    if (!image) throw new Error("No picture can be fetched from this address.");
    return asPicture(Buffer.from(image.bytes));
  });
}

/** The browser can't list the possible sources. It lets the person pick one when the picture is taken. */
const SOURCES: ScreenSourcesResult["sources"] = [
  { id: "screen", name: "选择屏幕…", kind: "screen", thumbnail: "" },
  { id: "window", name: "选择窗口…", kind: "window", thumbnail: "" },
];

export function listCaptureSources(): ScreenSourcesResult {
  return requireRuntime().options.takeStill ? { status: "ok", sources: SOURCES } : { status: "denied", sources: [] };
}

export async function captureSource(view: SheetsView, given: unknown): Promise<ScreenCaptureResult> {
  const { id } = screenCaptureRequestSchema.parse(given);
  const { takeStill, app } = requireRuntime().options;
  const source = SOURCES.find((one) => one.id === id);
  const bytes = source && (await takeStill?.(view, [source.kind]));
  const size = bytes && (await app.system.imageSize(bytes));
  if (!bytes || !size) throw new Error("No picture was taken.");
  return { mediaType: "image/png", base64: Buffer.from(bytes).toString("base64"), ...size };
}
