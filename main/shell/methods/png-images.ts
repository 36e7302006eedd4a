/** Copies or saves pictures that a page has drawn. Only valid PNGs of a limited size are accepted. */
import { writeFile } from "node:fs/promises";
import type { DesktopSystem } from "@quorvel/desktop";
import { type DesktopHandlers, failure, ok } from "../../../shared/desktop/index.ts";
import { MIB } from "../../../shared/index.ts";
import type { ShellHost } from "../host.ts";

const PREFIX = "data:image/png;base64,";
const SIGNATURE = "89504e470d0a1a0a";
const HEADER_BYTES = 24;
const LIMITS = { characters: 32 * MIB, width: 4096, height: 16_384, pixels: 32 * MIB };
const INVALID_IMAGE = failure("INVALID_PAYLOAD", "需要有效的 PNG 图片");

export function pngHandlers({ app, mainWindow }: ShellHost): DesktopHandlers<"image"> {
  return {
    async "image.copyPng"({ dataUrl }) {
      const bytes = await checkedPng(app.system, dataUrl);
      if (!bytes) return INVALID_IMAGE;
      await app.system.clipboard.write({ "image/png": bytes });
      return ok();
    },
    async "image.savePng"({ dataUrl, filename }) {
      const bytes = await checkedPng(app.system, dataUrl);
      if (!bytes) return INVALID_IMAGE;
      const options = { defaultPath: pngFileName(filename), filters: [{ name: "PNG 图片", extensions: ["png"] }] };
      const path = await app.dialogs.showSaveDialog(options, mainWindow.getMainWindow());
      if (path) await writeFile(path, bytes);
      return ok({ cancelled: !path });
    },
  };
}

export async function checkedPng(decoder: Pick<DesktopSystem, "imageSize">, dataUrl: string) {
  if (!dataUrl.startsWith(PREFIX) || dataUrl.length > LIMITS.characters) return undefined;
  const bytes = Buffer.from(dataUrl.slice(PREFIX.length), "base64");
  const isPng = bytes.toString("hex", 0, 8) === SIGNATURE && bytes.toString("latin1", 12, 16) === "IHDR";
  if (!isPng || bytes.length < HEADER_BYTES) return undefined;
  const [width, height] = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  const pixels = width * height;
  if (width > LIMITS.width || height > LIMITS.height || pixels === 0 || pixels > LIMITS.pixels) return undefined;
  const decoded = await decoder.imageSize(bytes);
  return decoded?.width === width && decoded.height === height ? bytes : undefined;
}

export function pngFileName(requested = ""): string {
  const name = requested.split(/[\\/]/).findLast(Boolean) ?? "分享图片";
  return /\.png$/i.test(name) ? name : `${name}.png`;
}
