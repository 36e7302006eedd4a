/**
 * Inserts a file that the person chooses into a slide. The file is inspected and read through the same open handle, so
 * it can't be replaced in between.
 */
import type { Stats } from "node:fs";
import { type FileHandle, lstat, open } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { PickedFile } from "../../../../pptx-runtime/page-service/index.ts";
import { CodedError, errorMessage, MIB } from "../../../../shared/index.ts";
import { ask, type Question } from "../dialogs/questions.ts";
import { besideDeck } from "../files/deck-files.ts";
import type { Caller } from "../messages/internal-handlers.ts";
import { logHost } from "../state/log.ts";
import type { MediaKind } from "./inspection.ts";

type InsertKind = "image" | "video" | "audio" | "model3d";

interface Offer {
  readonly title: string;
  readonly name: string;
  readonly extensions: readonly string[];
  readonly limitMib: number;
  readonly inspectAs: MediaKind;
}

// biome-ignore format: a table
const OFFERS: Record<InsertKind, Offer> = {
  image: { title: "插入图片", name: "图片", extensions: ["png", "jpg", "jpeg", "gif", "bmp", "webp", "tif", "tiff"], limitMib: 64, inspectAs: "image" },
  video: { title: "插入视频", name: "视频", extensions: ["mp4", "m4v", "mov", "webm", "avi"], limitMib: 512, inspectAs: "media" },
  audio: { title: "插入音频", name: "音频", extensions: ["mp3", "wav", "m4a", "aac", "ogg"], limitMib: 256, inspectAs: "media" },
  model3d: { title: "插入 3D 模型", name: "3D 模型", extensions: ["glb", "gltf"], limitMib: 256, inspectAs: "model3d" },
};

const silentVideo = (codec: string): Question<boolean> => ({
  type: "warning",
  title: "视频音频可能无法播放",
  message: `此视频使用 Chromium 不支持的 ${codec} 音频编码。`,
  detail: "视频画面可以插入，但播放时可能没有声音。",
  choices: [["继续插入", true]],
  dismissal: ["取消", false],
  defaultsToDismissal: true,
});

/**
 * The error for a refused file. The page only gets its code. The reason is logged, since it may contain the file's
 * path.
 */
class PptxInsertFileError extends CodedError<"INSERT_FILE_REFUSED"> {
  override readonly name = "PptxInsertFileError";
}

/** Lets the person choose a file. Null if they cancel. */
export async function pickInsertFile(caller: Caller, kind: InsertKind): Promise<PickedFile | null> {
  const { host, editor } = caller;
  const { title, name, extensions } = OFFERS[kind];
  const options = { title, filters: [{ name, extensions }], defaultPath: besideDeck(editor) };
  const [path] = await host.dialogs.showOpenDialog(options, editor.window);
  if (!path) return null;
  const { unplayableAudioCodec: codec, ...file } = await readInspected(caller, kind, path).catch((error) => {
    logHost(`refused a file to insert: ${errorMessage(error)}`, "WARN");
    throw new PptxInsertFileError("INSERT_FILE_REFUSED", `The selected ${kind} cannot be inserted`);
  });
  if (kind === "video" && codec && !(await ask(host, silentVideo(codec), editor.window))) return null;
  return file;
}

async function readInspected({ host }: Caller, kind: InsertKind, path: string) {
  const { extensions, limitMib, inspectAs } = OFFERS[kind];
  const ext = extname(path).slice(1).toLowerCase();
  if (!extensions.includes(ext)) throw new Error(`Unsupported ${kind} extension: .${ext}`);
  const picked = await lstat(path);
  const { size } = picked;
  if (!picked.isFile()) throw new Error(`Selected ${kind} is not a regular file`);
  if (size < 1 || size > limitMib * MIB) throw new Error(`Selected ${kind} exceeds the ${limitMib} MiB limit`);

  const inputFile = await open(path, "r");
  try {
    if (!isSameFile(picked, await inputFile.stat())) throw new Error(`Selected ${kind} changed before validation`);
    const request = { kind: inspectAs, extension: ext, byteLength: size, inputFile };
    const { natural, unplayableAudioCodec } = await host.mediaUtility.inspect(request);
    const bytes = await readExactly(inputFile, size);
    if (!bytes || !isSameFile(picked, await inputFile.stat())) {
      throw new Error(`Selected ${kind} changed during validation`);
    }
    return { bytes, ext, name: basename(path), natural, unplayableAudioCodec };
  } finally {
    await inputFile.close();
  }
}

/**
 * Whether both describe the same file. The volume isn't compared: on Windows, some versions of Node number it
 * differently for a path and for an open file.
 */
function isSameFile(one: Stats, other: Stats): boolean {
  return (["ino", "size", "mtimeMs"] as const).every((key) => one[key] === other[key]);
}

/** Reads exactly this many bytes. Undefined if the file ends earlier. */
async function readExactly(file: FileHandle, size: number): Promise<Uint8Array | undefined> {
  const bytes = new Uint8Array(size);
  for (let at = 0; at < size; ) {
    const { bytesRead } = await file.read(bytes, at, size - at, at);
    if (bytesRead === 0) return undefined;
    at += bytesRead;
  }
  return bytes;
}
