/** A button on the slide that leads to another slide during the show. */
import { useEffect, useState } from "react";
import type { RenderSlide } from "../../../pptx-runtime/render/portable.ts";
import { Dialog, defineMessages, Gallery } from "../../ui-kit/index.ts";
import { SlideCanvas } from "../drawing/index.ts";
import {
  api,
  currentSlide,
  editor,
  editSlide,
  FIT_WIDTH,
  holdingKeys,
  inOneStep,
  placeOf,
  reportFailure,
  selectWithKeys,
  setStatus,
  useEditor,
  withIndexesIn,
} from "../editor/index.ts";
import styles from "./insert.module.css";

const t = defineMessages({
  title: ["插入缩放定位", "Insert Slide Zoom"],
  description: [
    "在当前幻灯片上放置一个按钮，放映时单击即可跳到所选的幻灯片。",
    "Puts a button on this slide. During the show, a click on it goes to the slide that you choose.",
  ],
  insert: ["插入", "Insert"],
  slide: ["幻灯片 {page}", "Slide {page}"],
  button: ["转到第 {page} 页", "Go to slide {page}"],
  inserted: ["已插入指向第 {page} 页的缩放定位", "Zoom to slide {page} inserted"],
  unlinked: ["按钮已插入，但未能设置跳转。", "The button was inserted, but its link could not be set."],
});

const THUMBNAIL_WIDTH = 132;

async function insertZoom(targetId: string | undefined): Promise<void> {
  const state = editor.getState();
  const { slides, current: slideIndex } = state;
  const slide = currentSlide(state);
  const target = placeOf(targetId);
  if (!slide || target < 0) return;
  const page = target + 1;
  const frame = { xPx: slide.widthPx - 228, yPx: slide.heightPx - 88, wPx: 200, hPx: 60, ...FIT_WIDTH };
  const runs = [{ text: t.button({ page }), fontSize: 17, bold: true, color: "#FFFFFF" }];
  await inOneStep(async () => {
    const paragraphs = [{ align: "center", runs }] as const;
    const added = await withIndexesIn(slides, () =>
      api.addElement({ slideIndex, kind: "roundRect", ...frame, fillColor: "#4472C4", paragraphs: [...paragraphs] }),
    );
    if (!added) return;
    const link = { slideIndex, sourceId: added.sourceId, target: { kind: "slide", slideIndex: target } } as const;
    const linked = await editSlide(() => withIndexesIn(slides, () => api.setLink(link)), state);
    if (!linked) return reportFailure(t.unlinked());
    // The link has changed the id of the button, which is still the topmost element.
    const button = linked.nodes.findLast((node) => !node.decoration);
    if (button && currentSlide(editor.getState())?.slideId === slide.slideId) selectWithKeys([button.sourceId]);
    setStatus(t.inserted({ page }));
  });
}

/** A slide's thumbnail. It is drawn once it has come into sight, so that a long deck opens as fast as a short one. */
function Thumbnail({ slide }: { readonly slide: RenderSlide }) {
  const [holder, setHolder] = useState<HTMLElement | null>(null);
  const [wasSeen, setWasSeen] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setWasSeen(true),
    );
    if (holder) observer.observe(holder);
    return () => observer.disconnect();
  }, [holder]);
  return (
    <span
      ref={setHolder}
      className={styles.thumbnail}
      style={{ width: THUMBNAIL_WIDTH, aspectRatio: slide.widthPx / slide.heightPx }}
    >
      {wasSeen && <SlideCanvas slide={slide} width={THUMBNAIL_WIDTH} />}
    </span>
  );
}

export function ZoomDialog({ close }: { readonly close: () => void }) {
  const slides = useEditor((state) => state.slides);
  const current = useEditor((state) => state.current);
  const size = useEditor((state) => state.size);
  const [pickedId, setPickedId] = useState(slides.find((_, index) => index !== current)?.slideId);
  const items = slides.map((slide, index) => ({
    id: slide.slideId ?? String(index),
    label: t.slide({ page: index + 1 }),
    preview: <Thumbnail slide={slide} />,
  }));
  const target = items.findIndex(({ id }) => id === pickedId);

  function submit() {
    close();
    holdingKeys(() => insertZoom(pickedId)).catch(reportFailure);
  }

  return (
    <Dialog
      title={t.title()}
      description={t.description()}
      width={660}
      onClose={close}
      onSubmit={submit}
      submitLabel={t.insert()}
      submitDisabled={target < 0}
    >
      <div className={styles.slides}>
        <Gallery
          label={t.title()}
          sections={[{ items: items.toSpliced(current, 1) }]}
          selected={pickedId}
          columns={4}
          itemWidth={THUMBNAIL_WIDTH + 12}
          itemHeight={Math.ceil((THUMBNAIL_WIDTH * size.cy) / size.cx) + 12}
          captions
          onPick={setPickedId}
          onConfirm={submit}
        />
      </div>
    </Dialog>
  );
}
