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

/** Sites that the person has let pictures come from, each for one presentation. */
const allowed = new Set<string>();

/**
 * A site learns whatever the address says, and what stands in a presentation can talk a model into writing it there. So
 * the person is asked first.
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

/** Of a page's design, read as it is when the page is made. */
export function picturesOfSpec(text: string): string[] {
  const page = parseGeneratedPageSpec(text);
  return page.ok ? page.spec.elements.flatMap((element) => (element.type === "image" ? element.url : [])) : [];
}
