/** The very document that will be printed, scaled to fit. A slide is drawn when its sheet comes near. */
import { useLayoutEffect, useRef } from "react";
import {
  buildPrintDocumentHtml,
  type PrintLayout,
  type PrintOrientation,
  type RenderSlide,
} from "../../../../pptx-runtime/contract/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { slideToCanvas } from "../../drawing/index.ts";
import { reportFailure } from "../../editor/index.ts";
import styles from "./print.module.css";

const t = defineMessages({ preview: ["打印预览", "Print preview"] });

export interface PrintJob {
  readonly slides: readonly RenderSlide[];
  /** The notes of each slide. */
  readonly notes: readonly string[];
  readonly layout: PrintLayout;
  readonly orientation: PrintOrientation;
  readonly frame: boolean;
}

const NO_PICTURE = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg'/%3E";
const MARGIN_PX = 16;
/** The scale of the slides' pictures. A preview is never wider than this share of a slide's own pixels. */
const SCALE = 0.65;

const pictures = new WeakMap<RenderSlide, Promise<string>>();

export function PrintPreview({ job }: { readonly job: PrintJob }) {
  const viewport = useRef<HTMLElement>(null);
  const holder = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (viewport.current && holder.current) return showSheets(viewport.current, holder.current, job);
  }, [job]);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
    <section ref={viewport} className={styles.preview} aria-label={t.preview()} tabIndex={0}>
      <div ref={holder} className={styles.sheets} />
    </section>
  );
}

/** Shows the sheets in a shadow tree, so that their style sheet and the page's leave each other alone. */
function showSheets(viewport: HTMLElement, holder: HTMLElement, { slides, ...look }: PrintJob): () => void {
  const ratio = slides[0] ? slides[0].widthPx / slides[0].heightPx : 1;
  const html = buildPrintDocumentHtml({ ...look, ratio, srcs: slides.map(() => NO_PICTURE), preview: true });
  const root = holder.shadowRoot ?? holder.attachShadow({ mode: "open" });
  root.replaceChildren(new DOMParser().parseFromString(html, "text/html").documentElement);

  const fitting = new ResizeObserver(() => scaleToFit(viewport, holder, root.querySelector<HTMLElement>(".page")));
  fitting.observe(viewport);

  const images: Element[] = [...root.querySelectorAll("img")];
  const drawNear = (entries: IntersectionObserverEntry[]) => {
    for (const { target } of entries.filter((entry) => entry.isIntersecting)) {
      const slide = slides[images.indexOf(target)];
      if (slide) pictureOf(slide).then((address) => target.setAttribute("src", address), reportFailure);
    }
  };
  const nearing = new IntersectionObserver(drawNear, { root: viewport, rootMargin: "200px" });
  for (const image of images) nearing.observe(image);
  return () => {
    fitting.disconnect();
    nearing.disconnect();
  };
}

function scaleToFit({ clientWidth, clientHeight }: HTMLElement, holder: HTMLElement, sheet: HTMLElement | null): void {
  if (!sheet) return;
  const [width, height] = [clientWidth - 2 * MARGIN_PX, clientHeight - 2 * MARGIN_PX];
  holder.style.setProperty("--scale", String(Math.min(width / sheet.offsetWidth, height / sheet.offsetHeight)));
}

function pictureOf(slide: RenderSlide): Promise<string> {
  return getOrCreate(pictures, slide, async () =>
    (await slideToCanvas(slide, SCALE * devicePixelRatio, { onPaper: true })).toDataURL(),
  );
}
