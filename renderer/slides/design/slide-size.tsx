import { useState } from "react";
import type { SizeEmu } from "../../../pptx-runtime/contract/index.ts";
import {
  Dialog,
  defineMessages,
  Field,
  NumberField,
  RadioGroup,
  type RibbonItem,
  Select,
  showDialog,
} from "../../ui-kit/index.ts";
import { api, type EditorCommand, type EditorState, editDeck, editor } from "../editor/index.ts";
import { outsideMasterView } from "../master/index.ts";
import { inTurn } from "../whole-slides/index.ts";
import { hasSlides } from "./color-schemes.tsx";
import styles from "./design.module.css";

const t = defineMessages({
  size: ["幻灯片大小", "Slide Size"],
  customSize: ["自定义幻灯片大小…", "Custom Slide Size…"],
  wide: ["宽屏 (16:9)", "Widescreen (16:9)"],
  standard: ["标准 (4:3)", "Standard (4:3)"],
  screen: ["全屏显示 (16:10)", "On-screen Show (16:10)"],
  a4: ["A4 纸张", "A4 Paper"],
  a3: ["A3 纸张", "A3 Paper"],
  custom: ["自定义", "Custom"],
  preset: ["大小", "Size"],
  width: ["宽度", "Width"],
  height: ["高度", "Height"],
  cm: ["厘米", "cm"],
  orientation: ["方向", "Orientation"],
  landscape: ["横向", "Landscape"],
  portrait: ["纵向", "Portrait"],
});

const EMU_PER_CM = 360_000;
/** The format allows 1 to 56 inches. */
const SIDE_CM = { min: 2.54, max: 142.24 };

const PRESETS = [
  { id: "wide", cx: 12_192_000, cy: 6_858_000 },
  { id: "standard", cx: 9_144_000, cy: 6_858_000 },
  { id: "screen", cx: 10_972_800, cy: 6_858_000 },
  { id: "a4", cx: 10_692_000, cy: 7_560_000 },
  { id: "a3", cx: 15_120_000, cy: 10_692_000 },
] as const;

const isSame = (a: SizeEmu, b: SizeEmu) => a.cx === b.cx && a.cy === b.cy;
const turned = ({ cx, cy }: SizeEmu): SizeEmu => ({ cx: cy, cy: cx });

function setSlideSize({ cx, cy }: SizeEmu): Promise<void> {
  return outsideMasterView(() =>
    inTurn(async (state) => {
      const size = { cx, cy };
      if (!isSame(state.size, size) && (await editDeck(() => api.setSlideSize(size)))) editor.setState({ size });
    }),
  );
}

function SlideSizeDialog({ initial, close }: { initial: SizeEmu; close: (size: SizeEmu | null) => void }) {
  const [size, setSize] = useState(initial);
  const isPortrait = size.cy > size.cx;
  const oriented = (preset: SizeEmu) => (isPortrait ? turned(preset) : preset);
  const side = (axis: "cx" | "cy", label: string) => (
    <Field label={label}>
      <NumberField
        value={size[axis] / EMU_PER_CM}
        unit={t.cm()}
        {...SIDE_CM}
        onChange={(cm) => setSize({ ...size, [axis]: Math.round(cm * EMU_PER_CM) })}
      />
    </Field>
  );
  return (
    <Dialog title={t.size()} width={400} onSubmit={() => close(size)} onClose={() => close(null)}>
      <Field label={t.preset()}>
        <Select
          value={PRESETS.find((preset) => isSame(oriented(preset), size))?.id}
          placeholder={t.custom()}
          options={PRESETS.map(({ id }) => ({ value: id, label: t[id]() }))}
          onChange={(id) => setSize(oriented(PRESETS.find((preset) => preset.id === id) ?? size))}
        />
      </Field>
      <div className={styles.sides}>
        {side("cx", t.width())}
        {side("cy", t.height())}
      </div>
      <Field label={t.orientation()}>
        <RadioGroup
          direction="row"
          value={isPortrait ? "portrait" : "landscape"}
          options={[
            { value: "landscape", label: t.landscape() },
            { value: "portrait", label: t.portrait() },
          ]}
          onChange={() => setSize(turned(size))}
        />
      </Field>
    </Dialog>
  );
}

const customSize: EditorCommand = {
  id: "design.size.custom",
  label: t.customSize,
  async run(state) {
    const size = await showDialog<SizeEmu | null>((close) => <SlideSizeDialog initial={state.size} close={close} />);
    if (size) await setSlideSize(size);
  },
};

const USUAL_SIZES = PRESETS.slice(0, 2).map(
  (preset): EditorCommand => ({
    id: `design.size.${preset.id}`,
    label: t[preset.id],
    checked: (state) => isSame(state.size, preset),
    run: () => setSlideSize(preset),
  }),
);

export const slideSizeMenu: RibbonItem<EditorState> = {
  kind: "menu",
  label: t.size,
  icon: "slideSize",
  enabled: hasSlides,
  items: [...USUAL_SIZES, "separator", customSize],
};
