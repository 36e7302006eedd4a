import type { TextBodyProps } from "../../../../pptx-runtime/contract/index.ts";
import type { TextLayout } from "../../../../pptx-runtime/render/portable.ts";
import { Checkbox, defineMessages, Field, NumberField, PaneSection, RadioGroup } from "../../../ui-kit/index.ts";
import { api, directionOf } from "../../editor/index.ts";
import { EMU_PER_CM, pxToCm } from "../lengths.ts";
import { editTargets, hasText } from "../targets.ts";
import { ANCHOR_NAMES, DIRECTION_NAMES } from "../text-frames.ts";
import { t as shared } from "../texts.ts";
import { ChoiceRow, optionsOf, reporting } from "./fields.tsx";

const t = defineMessages({
  textBox: ["文本框", "Text Box"],
  anchor: ["垂直对齐", "Alignment"],
  direction: ["文字方向", "Direction"],
  autofit: ["自动调整", "Autofit"],
  wrap: ["形状中的文字自动换行", "Wrap text in shape"],
});

const AUTOFITS = defineMessages({
  none: ["不自动调整", "Do not autofit"],
  shrink: ["溢出时缩排文字", "Shrink text on overflow"],
  resize: ["根据文字调整形状大小", "Resize shape to fit text"],
});

const MARGINS = defineMessages({
  l: ["左边距", "Left margin"],
  r: ["右边距", "Right margin"],
  t: ["上边距", "Top margin"],
  b: ["下边距", "Bottom margin"],
});

const change = reporting((props: TextBodyProps) =>
  editTargets(hasText, (address) => api.setTextBodyProps({ ...address, props })),
);

export function TextBoxSection({ text }: { readonly text: TextLayout }) {
  return (
    <PaneSection title={t.textBox()}>
      <ChoiceRow
        label={t.anchor()}
        labels={ANCHOR_NAMES}
        value={text.anchor}
        onChange={(anchor) => editTargets(hasText, (address) => api.setTextAnchor({ ...address, anchor }))}
      />
      <ChoiceRow
        label={t.direction()}
        labels={DIRECTION_NAMES}
        value={directionOf(text)}
        onChange={(vert) => change({ vert })}
      />
      <RadioGroup
        label={t.autofit()}
        value={text.autofit}
        options={optionsOf(AUTOFITS)}
        onChange={(autofit) => change({ autofit })}
      />
      {optionsOf(MARGINS).map(({ value: side, label }) => (
        <Field key={side} label={label}>
          <NumberField
            value={pxToCm(text.insets[side])}
            min={0}
            max={55}
            step={0.1}
            unit={shared.cm()}
            onChange={(cm) => change({ insets: { [side]: Math.round(cm * EMU_PER_CM) } })}
          />
        </Field>
      ))}
      <Checkbox label={t.wrap()} checked={text.wrap} onChange={(wrap) => change({ wrap })} />
    </PaneSection>
  );
}
