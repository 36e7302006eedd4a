import { parseGeneratedPageSpec } from "../../../../pptx-runtime/authoring/portable.ts";
import { confirm, defineMessages } from "../../../ui-kit/index.ts";
import { editor } from "../../editor/index.ts";
import { type ToolCall, unlessStopped } from "./tool.ts";

const t = defineMessages({
  title: ["加载网站上的图片？", "Load a picture from this site?"],
  message: [
    "AI 想从“{host}”加载图片：\n{address}\n这个网址会发送给该网站，其中可能带有文稿中的内容。允许后，在关闭文稿前不再询问此网站。",
    "The AI wants to load a picture from “{host}”:\n{address}\nThe site is sent this address, which may carry what your presentation says. If you allow it, you are not asked about this site again until you close the presentation.",
  ],
  allow: ["允许", "Allow"],
});

/** The sites from which the person has allowed pictures, each for one presentation. */
const allowed = new Set<string>();

/**
 * Asks the person before a site is sent a picture's address. A site learns everything that the address says, and text
 * in a presentation can talk a model into putting secrets there.
 */
export async function allowWebPictures(addresses: readonly string[], call: ToolCall): Promise<void> {
  for (const address of addresses) {
    if (!URL.canParse(address)) continue;
    const { host } = new URL(address);
    const leave = `${editor.getState().documentKey} ${host}`;
    if (!host || allowed.has(leave)) continue;
    const question = { title: t.title(), message: t.message({ host, address }), confirmLabel: t.allow() };
    if (!(await unlessStopped(call, confirm(question))))
      throw new Error(`The person refused pictures from ${host}. Go on without them, and do not try to get round it.`);
    allowed.add(leave);
  }
}

/** The addresses of the pictures in a page's design. They are read in the same way as when the page is made. */
export function picturesOfSpec(text: string): string[] {
  const page = parseGeneratedPageSpec(text);
  return page.ok ? page.spec.elements.flatMap((element) => (element.type === "image" ? element.url : [])) : [];
}
