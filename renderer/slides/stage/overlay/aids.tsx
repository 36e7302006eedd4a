/** The grid and the guides, and what a gesture points out. */
import type { RenderSlide } from "../../../../pptx-runtime/render/portable.ts";
import { useEditor } from "../../editor/index.ts";
import { draggingGuide } from "../pointer/dragging-guide.ts";
import { beginGesture, clickOrDrag } from "../pointer/machine.ts";
import { gridLines } from "../pointer/surroundings.ts";
import { gridStepPx } from "../rulers/ticks.ts";
import type { Guide, Spacing } from "../rules/snapping.ts";
import styles from "../stage.module.css";
import { useStage } from "../store.ts";

interface OnSlide {
  readonly slide: RenderSlide;
}

/**
 * How far, on the screen, a guide stands out beyond the slide. It can be dragged only there, so that it covers nothing
 * on the slide.
 */
const GUIDE_TAB_PX = 14;

function across({ axis, pos }: Guide, { widthPx, heightPx }: RenderSlide): string {
  return axis === "v" ? `M${pos} 0V${heightPx}` : `M0 ${pos}H${widthPx}`;
}

export function Grid({ slide }: OnSlide) {
  if (!useStage((state) => state.showsGrid)) return null;
  const lines = (axis: Guide["axis"], length: number) =>
    gridLines(length, gridStepPx(slide)).map((pos) => across({ axis, pos }, slide));
  return <path className={styles.grid} d={[...lines("v", slide.widthPx), ...lines("h", slide.heightPx)].join("")} />;
}

export function Guides({ slide }: OnSlide) {
  const guides = useStage((state) => (state.showsGuides ? state.guides : null));
  const tab = GUIDE_TAB_PX / useEditor((state) => state.zoom);
  return guides?.map(({ axis, pos: share }, index) => {
    const pos = share * (axis === "v" ? slide.widthPx : slide.heightPx);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a guide is known by its place in the list
      <g key={index} data-guide={axis} className={styles.guide}>
        <path d={across({ axis, pos }, slide)} />
        <path
          d={axis === "v" ? `M${pos} 0v${-tab}` : `M0 ${pos}h${-tab}`}
          className={styles.guideTab}
          onPointerDown={(event) =>
            beginGesture(event, (press) =>
              clickOrDrag(
                press,
                () => {},
                () => draggingGuide(slide, axis, index),
              ),
            )
          }
        />
      </g>
    );
  });
}

function measuring({ axis, from, to, across: at }: Spacing, end: number): string {
  return axis === "x"
    ? `M${from} ${at - end}v${2 * end}M${from} ${at}H${to}m0 ${-end}v${2 * end}`
    : `M${at - end} ${from}h${2 * end}M${at} ${from}V${to}m${-end} 0h${2 * end}`;
}

export function GestureMarks({ slide }: OnSlide) {
  const { marquee, alignments = [], spacings = [], sites = [], gluedTo } = useStage((state) => state.marks);
  const pixel = 1 / useEditor((state) => state.zoom);
  return (
    <>
      {marquee && <rect className={styles.marquee} x={marquee.x} y={marquee.y} width={marquee.w} height={marquee.h} />}
      <path className={styles.alignment} d={alignments.map((guide) => across(guide, slide)).join("")} />
      <path className={styles.spacing} d={spacings.map((spacing) => measuring(spacing, 4 * pixel)).join("")} />
      <path className={styles.sites} d={sites.map(({ x, y }) => `M${x} ${y}h0.01`).join("")} />
      {gluedTo && <circle className={styles.glued} cx={gluedTo.x} cy={gluedTo.y} r={6 * pixel} />}
    </>
  );
}

export function GestureNote() {
  const note = useStage((state) => state.marks.note);
  const zoom = useEditor((state) => state.zoom);
  return (
    note && (
      <div className={styles.note} style={{ left: note.at.x * zoom, top: note.at.y * zoom }}>
        {note.text}
      </div>
    )
  );
}
