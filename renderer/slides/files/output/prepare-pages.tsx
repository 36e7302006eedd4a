/** Draws slides for an export or a print job, behind a dialog that shows the progress and can stop the work. */
import { createStore, type StoreApi, useStore } from "zustand";
import { type IngressKind, MAX_JOB_BYTES, type RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { Button, Dialog, defineMessages, ProgressBar, showDialog } from "../../../ui-kit/index.ts";
import { renderSlidesToPng } from "../../drawing/index.ts";
import { api, editor, settle, upload } from "../../editor/index.ts";
import { outsideMasterView } from "../../master/index.ts";

const MAX_PAGES = 1000;

const t = defineMessages({
  progress: ["已完成 {done} 张，共 {count} 张", "{done} of {count} slides done"],
  cancel: ["取消", "Cancel"],
  tooMany: ["一次最多处理 {max} 张幻灯片", "at most {max} slides can be done at a time"],
});

/** Runs `work` on the slides as the document has them, with everything that was being typed. */
export async function withSettledSlides(work: (slides: readonly RenderSlide[]) => Promise<void>): Promise<void> {
  await settle();
  await outsideMasterView(async () => work((await api.getRenderSlides()) ?? editor.getState().slides));
}

/** Draws and uploads slides. Returns the token by which a request names them, or undefined if the person cancels. */
export async function preparePages(
  kind: Extract<IngressKind, "export-images" | "export-pdf" | "print">,
  slides: readonly RenderSlide[],
  title: string,
): Promise<{ readonly streamToken: string } | undefined> {
  if (slides.length > MAX_PAGES) throw new Error(t.tooMany({ max: MAX_PAGES }));
  const stop = new AbortController();
  const progress = createStore(() => 0);
  const work = async () => {
    const pages = await renderSlidesToPng(slides, MAX_JOB_BYTES, (done) => {
      stop.signal.throwIfAborted();
      progress.setState(done);
    });
    return { streamToken: await upload(kind, pages, stop.signal) };
  };
  const sent = work().catch((error) => (stop.signal.aborted ? undefined : Promise.reject(error)));
  await showDialog((close) => {
    void sent.then(
      () => close(),
      () => close(),
    );
    return <Progress title={title} progress={progress} count={slides.length} onCancel={() => stop.abort()} />;
  });
  return sent;
}

interface ProgressProps {
  readonly title: string;
  readonly progress: StoreApi<number>;
  readonly count: number;
  onCancel(): void;
}

function Progress({ title, progress, count, onCancel }: ProgressProps) {
  const done = useStore(progress);
  return (
    <Dialog
      title={title}
      description={t.progress({ done, count })}
      width={400}
      onClose={onCancel}
      footer={<Button onClick={onCancel}>{t.cancel()}</Button>}
    >
      <ProgressBar label={title} value={done / count} />
    </Dialog>
  );
}
