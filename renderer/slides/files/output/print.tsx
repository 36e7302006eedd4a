import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { defineMessages, showDialog } from "../../../ui-kit/index.ts";
import {
  api,
  type EditorCommand,
  reportFailure,
  runtime,
  selectedSlideIndices,
  setStatus,
} from "../../editor/index.ts";
import { preparePages, withSettledSlides } from "./prepare-pages.tsx";
import { PrintDialog } from "./print-dialog.tsx";
import type { PrintJob } from "./print-preview.tsx";
import { reasonOf } from "./reasons.ts";

const t = defineMessages({
  print: ["打印…", "Print…"],
  preparing: ["正在准备打印…", "Getting ready to print…"],
  failed: ["打印失败：{error}", "Could not print: {error}"],
});

async function askAndPrint(slides: readonly RenderSlide[], selected: readonly number[]): Promise<void> {
  const notes = await Promise.all(slides.map((_, index) => api.getNotes(index)));
  const job = await showDialog<PrintJob | undefined>((close) => (
    <PrintDialog slides={slides} notes={notes} selected={selected} close={close} />
  ));
  if (job) await sendToPrinter(job).catch((error) => reportFailure(t.failed({ error: reasonOf(error) })));
}

async function sendToPrinter({ slides, notes, ...look }: PrintJob): Promise<void> {
  const [first] = slides;
  const pages = await preparePages("print", slides, t.preparing());
  if (!first || !pages) return;
  setStatus(t.preparing());
  const size = { widthPx: first.widthPx, heightPx: first.heightPx };
  const request = { ...size, ...look, ...(look.layout === "notes" && { notes: [...notes] }), ...pages };
  const { error } = await runtime.commitPrint(request);
  if (error) throw new Error(error);
  // The page doesn't learn whether the person has confirmed the system's dialog, so it claims nothing.
  setStatus("");
}

export const print: EditorCommand = {
  id: "file.print",
  label: t.print,
  icon: "print",
  keys: ["Mod+P"],
  run: (state) => withSettledSlides((slides) => askAndPrint(slides, selectedSlideIndices(state))),
};
