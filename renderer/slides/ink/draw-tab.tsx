import { useStore } from "zustand";
import {
  ColorButton,
  defineMessages,
  type RibbonGroup,
  type RibbonItem,
  type RibbonTab,
  Select,
  Tooltip,
} from "../../ui-kit/index.ts";
import { canEditSlide, type EditorCommand, type EditorState, editor, select, useEditor } from "../editor/index.ts";
import styles from "./ink.module.css";
import { ink, setPen } from "./pens.ts";
import type { Pen } from "./stroke.ts";

const t = defineMessages({
  draw: ["绘图", "Draw"],
  ink: ["墨迹", "Ink"],
  tools: ["工具", "Tools"],
  pens: ["画笔", "Pens"],
  select: ["选择", "Select"],
  pen: ["笔", "Pen"],
  highlighter: ["荧光笔", "Highlighter"],
  eraser: ["橡皮擦", "Eraser"],
  erases: ["擦除碰到的整条笔画。", "Removes each stroke that it touches."],
  color: ["颜色", "Color"],
  width: ["粗细", "Width"],
  points: ["{n} 磅", "{n} pt"],
});

const WIDTHS: Readonly<Record<Pen, readonly number[]>> = { pen: [1, 2, 3, 5, 8], highlighter: [8, 12, 16, 24, 32] };

const penInHand = ({ tool }: EditorState) => (tool.kind === "ink" ? tool.pen : undefined);

/** Takes up a pen, or puts it down if it is in hand already. */
function take(pen: Pen | "eraser"): void {
  if (pen !== "eraser") ink.setState({ lastPen: pen });
  select([]);
  editor.setState((state) => ({ tool: penInHand(state) === pen ? { kind: "select" } : { kind: "ink", pen } }));
}

const selectTool: EditorCommand = {
  id: "ink.select",
  label: t.select,
  icon: "select",
  checked: ({ tool }) => tool.kind === "select",
  run: () => editor.setState({ tool: { kind: "select" } }),
};

const eraser: EditorCommand = {
  id: "ink.eraser",
  label: t.eraser,
  description: t.erases,
  icon: "eraser",
  enabled: canEditSlide,
  checked: (state) => penInHand(state) === "eraser",
  run: () => take("eraser"),
};

function PenButton({ pen }: { readonly pen: Pen }) {
  const color = useStore(ink, (state) => state[pen].color);
  return (
    <Tooltip content={t[pen]()}>
      <button
        type="button"
        className={styles.pen}
        aria-label={t[pen]()}
        aria-pressed={useEditor(penInHand) === pen}
        disabled={!useEditor(canEditSlide)}
        onClick={() => take(pen)}
      >
        <PenIcon kind={pen} color={color} />
      </button>
    </Tooltip>
  );
}

function Pens() {
  const pen = useStore(ink, (state) => state.lastPen);
  const { color, width } = useStore(ink, (state) => state[pen]);
  return (
    <>
      <div className={styles.pens}>
        <PenButton pen="pen" />
        <PenButton pen="highlighter" />
      </div>
      <div className={styles.settings}>
        {t.color()}
        <ColorButton
          label={t.color()}
          value={`#${color}`}
          onPick={(pick) => setPen({ color: pick.color.slice(1, 7) })}
        />
        {t.width()}
        <Select
          label={t.width()}
          value={String(width)}
          options={WIDTHS[pen].map((n) => ({ value: String(n), label: t.points({ n }) }))}
          onChange={(chosen) => setPen({ width: Number(chosen) })}
        />
      </div>
    </>
  );
}

const pens: RibbonItem<EditorState> = { kind: "custom", component: Pens };

export const DRAW_TAB: RibbonTab<EditorState> = {
  id: "draw",
  label: t.draw,
  groups: [
    { id: "tools", label: t.tools, icon: "select", items: [selectTool, eraser] },
    { id: "pens", label: t.pens, icon: "pen", items: [pens] },
  ],
};

/** The pens as a group of the Review tab, since people also review a deck by hand. */
export const INK_GROUP: RibbonGroup<EditorState> = { id: "ink", label: t.ink, icon: "pen", items: [pens, eraser] };

function PenIcon({ kind, color }: { readonly kind: Pen; readonly color: string }) {
  const width = kind === "pen" ? 24 : 26;
  return (
    <svg width={width} height={56} viewBox={`0 0 ${width} 56`} fill={`#${color}`} aria-hidden="true">
      {kind === "pen" ? (
        <>
          <path d="M5 4a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v28H5z" />
          <path d="M5 32h14l-4 13H9z" opacity={0.85} />
          <rect x={5} y={25} width={14} height={3} fill="#FFFFFF" opacity={0.9} />
          <path d="M9.5 46h5L12 54z" />
        </>
      ) : (
        <>
          <path d="M3 4a2 2 0 0 1 2-2h16a2 2 0 0 1 2 2v28H3z" />
          <path d="M3 32h20l-4 11H7z" opacity={0.8} />
          <path d="M8 44h10v5L8 54z" />
        </>
      )}
    </svg>
  );
}
