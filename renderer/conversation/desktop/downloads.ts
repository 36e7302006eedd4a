import { fileNameOf } from "../../../shared/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "./bridge.ts";

const t = defineMessages({
  downloaded: ["已保存到“下载”文件夹：{name}", "Saved to your downloads: {name}"],
  downloadFailed: ["{name} 未能保存到“下载”文件夹", "{name} could not be saved to your downloads"],
});

/** What Windows takes for something else than a letter of a name. Browsers replace it too. */
const NO_LETTERS = /[\\/:*?"<>|\p{Cc}]/gu;

/** By then the browser has read it. */
const DOWNLOAD_MS = 60_000;

/** As a browser does it by itself, and the desktop's does not. */
export function downloadInBrowser(name: string, content: Blob): void {
  const url = URL.createObjectURL(content);
  const link = document.createElement("a");
  Object.assign(link, { href: url, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(url), DOWNLOAD_MS);
}

/** Puts what exists in a page alone among the person's downloads, and tells them. */
export async function saveToDownloads(name: string, content: Blob): Promise<void> {
  if (!isDesktopApp()) return downloadInBrowser(name, content);
  try {
    const bytes = new Uint8Array(await content.arrayBuffer());
    const { path } = await invokeDesktopChannel("download.save", {
      name: name.replace(NO_LETTERS, "_"),
      content: bytes,
    });
    toast(t.downloaded({ name: fileNameOf(path) }), { tone: "success" });
  } catch (error) {
    console.warn(error);
    toast(t.downloadFailed({ name }), { tone: "error" });
  }
}
