/** Copies and saves pictures, through the desktop or else by the browser's own means. */
import { ended } from "../../../shared/index.ts";
import { dataUrlOf } from "../../rich-content/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "../desktop/index.ts";
import { t } from "./texts.ts";

/** This function doesn't exist in every browser. */
declare const showSaveFilePicker: ((options: object) => Promise<FileSystemFileHandle>) | undefined;

export async function copyPngImage(png: Blob): Promise<void> {
  if (isDesktopApp()) await invokeDesktopChannel("image.copyPng", { dataUrl: await dataUrlOf(png) });
  else if (typeof ClipboardItem === "undefined") throw new Error(t.cannotCopy());
  else await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
}

/** Saves a picture, and returns false if the person has cancelled. */
export async function savePngImage(png: Blob, filename: string): Promise<boolean> {
  if (!isDesktopApp()) return saveByPicker(png, filename);
  const answer = await invokeDesktopChannel("image.savePng", { dataUrl: await dataUrlOf(png), filename });
  return !answer.cancelled;
}

async function saveByPicker(png: Blob, suggestedName: string): Promise<boolean> {
  if (typeof showSaveFilePicker === "undefined") throw new Error(t.cannotSave());
  const types = [{ description: t.pngPicture(), accept: { "image/png": [".png"] } }];
  const picked = await showSaveFilePicker({ suggestedName, types }).catch((error) =>
    error instanceof DOMException && error.name === "AbortError" ? undefined : Promise.reject(error),
  );
  if (!picked) return false;
  const file = await picked.createWritable();
  try {
    await file.write(png);
    await file.close();
    return true;
  } catch (error) {
    await ended(file.abort());
    throw error;
  }
}
