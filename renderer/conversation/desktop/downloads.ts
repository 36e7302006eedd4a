import { fileNameOf } from "../../../shared/index.ts";
import { defineMessages, toast } from "../../ui-kit/index.ts";
import { invokeDesktopChannel, isDesktopApp } from "./bridge.ts";

const t = defineMessages({
  downloaded: ["已保存到“下载”文件夹：{name}", "Saved to your downloads: {name}"],
  downloadFailed: ["{name} 未能保存到“下载”文件夹", "{name} could not be saved to your downloads"],
});

/** Matches characters that Windows doesn't allow in file names. Browsers replace them, too. */
const FORBIDDEN = /[\\/:*?"<>|\p{Cc}]/gu;

/** After this time the browser has surely read the data. */
const DOWNLOAD_MS = 60_000;

/** Saves a file as browsers usually do. The desktop's browser has no downloads of its own. */
export function downloadInBrowser(name: string, content: Blob): void {
  const url = URL.createObjectURL(content);
  const link = document.createElement("a");
  Object.assign(link, { href: url, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(url), DOWNLOAD_MS);
}

/** Saves data from the page in the person's downloads folder, and tells them. */
export async function saveToDownloads(name: string, content: Blob): Promise<void> {
  if (!isDesktopApp()) return downloadInBrowser(name, content);
  try {
    const bytes = new Uint8Array(await content.arrayBuffer());
    const { path } = await invokeDesktopChannel("download.save", {
      name: name.replace(FORBIDDEN, "_"),
      content: bytes,
    });
    toast(t.downloaded({ name: fileNameOf(path) }), { tone: "success" });
  } catch (error) {
    console.warn(error);
    toast(t.downloadFailed({ name }), { tone: "error" });
  }
}
