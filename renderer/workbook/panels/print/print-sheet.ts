import { printableHtml } from "../../../../shared/workbook/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import type { ViewCommandContext } from "../../view/index.ts";
import { layOutSheet } from "./lay-out-sheet.ts";

const t = defineMessages({ preparing: ["正在准备打印…", "Preparing to print…"] });

/** Prints the same pages as a PDF has. Printer, copies and pages are chosen in the system's dialog. */
export async function printSheet(context: ViewCommandContext): Promise<void> {
  const pages = await layOutSheet(context, t.preparing());
  if (!pages) return;
  const frame = document.createElement("iframe");
  // A frame with `display: none` prints nothing.
  frame.style.cssText = "position: fixed; width: 0; height: 0; border: 0";
  frame.srcdoc = printableHtml(pages);
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve, { once: true }));
  document.body.append(frame);
  try {
    await loaded;
    await frame.contentDocument?.fonts.ready;
    context.setMessage("");
    // The dialog blocks the page. Before it opens, the page is drawn once more, without the message.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    // This call returns when the system's dialog has closed.
    frame.contentWindow?.print();
  } finally {
    frame.remove();
  }
}
