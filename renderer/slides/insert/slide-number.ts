import type { RenderSlide } from "../../../pptx-runtime/pptx-render/portable.ts";
import type { CanonicalOp } from "../../../pptx-runtime/src/shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { type EditorCommand, ON_SLIDE, selectedSlideIndices, setStatus, writtenText } from "../editor/index.ts";
import { inTurn, onSlide, transact } from "../slides/index.ts";

const t = defineMessages({
  slideNumber: ["幻灯片编号", "Slide Number"],
  note: [
    "为所选幻灯片添加编号。在缩略图中按 Ctrl+A 可选中全部幻灯片。",
    "Numbers the selected slides. Ctrl+A among the thumbnails selects all of them.",
  ],
  added: ["已为 {count} 张幻灯片添加编号", "{count} slides have been numbered"],
  present: ["所选幻灯片已有编号", "The selected slides have their numbers already"],
});

/** Where most templates have it, as shares of the slide. */
const PLACE = { x: 0.706, y: 0.927, w: 0.225, h: 0.053 };

/** Also one that comes from the master. */
function isNumbered({ nodes, heightPx }: RenderSlide, index: number): boolean {
  return nodes.some((node) => node.box.y > 0.8 * heightPx && writtenText(node) === String(index + 1));
}

export const insertSlideNumber: EditorCommand = {
  id: "insert.slideNumber",
  label: t.slideNumber,
  description: t.note,
  icon: "numbering",
  ...ON_SLIDE,
  run: () =>
    inTurn(async (state) => {
      const { cx, cy } = state.size;
      const offset = {
        x: Math.round(PLACE.x * cx),
        y: Math.round(PLACE.y * cy),
        cx: Math.round(PLACE.w * cx),
        cy: Math.round(PLACE.h * cy),
      };
      const bare = selectedSlideIndices(state).filter((index) => {
        const slide = state.slides[index];
        return slide && !isNumbered(slide, index);
      });
      const numbers = bare.map((index): CanonicalOp => {
        const runs = [{ text: String(index + 1), field: "slidenum", fontSize: 12, color: "#7F7F7F" }];
        return { op: "addElement", ...onSlide(index), kind: "textbox", offset, paragraphs: [{ align: "right", runs }] };
      });
      if (numbers.length > 0) await transact(numbers);
      setStatus(numbers.length > 0 ? t.added({ count: numbers.length }) : t.present());
    }),
};
