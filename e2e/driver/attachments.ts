/** Attaches files to a message, and finds their cards. */
import { writeFileSync } from "node:fs";
import type { Locator } from "playwright-core";
import type { Chat } from "./chat.ts";

export function draftAttachments({ page }: Chat): Locator {
  return page.getByRole("list", { name: "待发送的附件" }).getByRole("listitem");
}

export function fileCards({ list }: Chat): Locator {
  return list.getByRole("list", { name: "生成的文件" }).locator("> li");
}

type Files = Readonly<Record<string, string | Uint8Array>>;

function onDisk({ launcher }: Chat, files: Files): string[] {
  return Object.entries(files).map(([name, content]) => {
    const path = launcher.program.home.path(name);
    writeFileSync(path, content);
    return path;
  });
}

export async function pickAttachments(chat: Chat, files: Files): Promise<void> {
  await chat.page
    .locator("main [data-input-region] input[type=file][multiple], main [data-home] input[type=file][multiple]")
    .first()
    .setInputFiles(onDisk(chat, files));
}

export async function uploadsEnded(chat: Chat): Promise<void> {
  await draftAttachments(chat).first().waitFor();
  await draftAttachments(chat).getByRole("progressbar").first().waitFor({ state: "hidden" });
}

/** Drags files over the message field, as the system does. The returned function drops them. */
export async function dragAttachments(chat: Chat, files: Files): Promise<() => Promise<void>> {
  const box = await chat.editor.boundingBox();
  if (!box) throw new Error("The editor is out of sight");
  const session = await chat.window.context().newCDPSession(chat.window);
  const drag = { x: box.x + 40, y: box.y + 20, data: { items: [], files: onDisk(chat, files), dragOperationsMask: 1 } };
  await session.send("Input.dispatchDragEvent", { type: "dragEnter", ...drag });
  await session.send("Input.dispatchDragEvent", { type: "dragOver", ...drag });
  await chat.page.getByText("将附件拖放到此处完成上传").waitFor();
  return async () => {
    await session.send("Input.dispatchDragEvent", { type: "drop", ...drag });
    await session.detach();
  };
}

/** Pastes a picture, with the text that office programs add to the clipboard. */
export async function pastePicture({ editor }: Chat, text = ""): Promise<void> {
  await editor.evaluate(async (element, text) => {
    const canvas = new OffscreenCanvas(240, 160);
    const context = canvas.getContext("2d");
    if (context) context.fillStyle = "#5b8def";
    for (const [bar, height] of [50, 90, 70, 130].entries()) context?.fillRect(44 + bar * 40, 150 - height, 28, height);
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([await canvas.convertToBlob()], "image.png", { type: "image/png" }));
    if (text) clipboardData.setData("text/plain", text);
    element.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  }, text);
}
