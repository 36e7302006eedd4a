import { useStore } from "zustand";
import type { RenderStroke } from "../../../../pptx-runtime/render/portable.ts";
import { defineMessages, Field, NumberField, PaneSection, RadioGroup } from "../../../ui-kit/index.ts";
import { useEditor } from "../../editor/index.ts";
import { gradientFrom } from "../gradient.ts";
import { outlineInColor, queueLineChange, removeLine, unshownLine } from "../line.ts";
import { CAPS, COMPOUNDS, DASHES, JOINS } from "../line-options.ts";
import { type LineStyle, lineStyleOf } from "../line-style.ts";
import { t as shared } from "../texts.ts";
import { ThemeColorButton } from "../theme-colors.tsx";
import { AngleRow } from "./angle-row.tsx";
import { AmountRow, ChoiceRow, optionsOf, reporting } from "./fields.tsx";
import { StopRows } from "./stop-rows.tsx";

const t = defineMessages({
  solid: ["实线", "Solid line"],
  gradient: ["渐变线", "Gradient line"],
  compound: ["复合类型", "Compound"],
  cap: ["线端类型", "Cap"],
  join: ["连接类型", "Join"],
});

const KINDS = { none: shared.noLine, solid: t.solid, gradient: t.gradient };
const MAX_WIDTH_PT = 1584;

function switchTo(kind: keyof typeof KINDS, { color }: LineStyle) {
  if (kind === "none") return removeLine();
  if (kind === "solid") return outlineInColor(color);
  const { stops, angleDeg } = gradientFrom(color);
  return queueLineChange({ gradient: { stops: [...stops], angleDeg } }, { atOnce: true });
}

function PaintRows({ line: { gradient, color, transparencyPct } }: { readonly line: LineStyle }) {
  if (gradient) {
    return (
      <>
        <AngleRow
          value={gradient.angleDeg}
          onChange={(angleDeg) => queueLineChange({ gradient: { ...gradient, angleDeg } }, { atOnce: true })}
        />
        <StopRows
          stops={gradient.stops}
          onChange={(stops) => queueLineChange({ gradient: { ...gradient, stops } }, { atOnce: true })}
        />
      </>
    );
  }
  return (
    <>
      <Field label={shared.color()}>
        <ThemeColorButton value={color} onPick={(choice) => outlineInColor(choice.color)} />
      </Field>
      <AmountRow
        label={shared.transparency()}
        value={transparencyPct}
        onChange={(percent) => queueLineChange({ transparencyPct: percent })}
      />
    </>
  );
}

function StyleRows({ line: { compound = "sng", dash, cap = "flat", join = "round" } }: { readonly line: LineStyle }) {
  return (
    <>
      <ChoiceRow
        label={t.compound()}
        labels={COMPOUNDS}
        value={compound}
        onChange={(value) => queueLineChange({ compound: value }, { atOnce: true })}
      />
      <ChoiceRow
        label={shared.dash()}
        labels={DASHES}
        value={dash}
        onChange={(value) => queueLineChange({ dash: value }, { atOnce: true })}
      />
      <ChoiceRow
        label={t.cap()}
        labels={CAPS}
        value={cap}
        onChange={(value) => queueLineChange({ cap: value }, { atOnce: true })}
      />
      <ChoiceRow
        label={t.join()}
        labels={JOINS}
        value={join}
        onChange={(value) => queueLineChange({ join: value }, { atOnce: true })}
      />
    </>
  );
}

/** The settings of an outline. On a master, that has only a colour and a width. */
export function LineSection({
  stroke,
  inMaster,
}: {
  readonly stroke: RenderStroke | undefined;
  readonly inMaster: boolean;
}) {
  const selectedIds = useEditor((state) => state.selectedIds);
  const unshown = useStore(unshownLine);
  const line = { ...lineStyleOf(stroke), ...(unshown?.asked.selectedIds === selectedIds && unshown.patch) };
  return (
    <PaneSection title={shared.line()}>
      <RadioGroup
        label={shared.line()}
        value={!stroke ? "none" : line.gradient ? "gradient" : "solid"}
        options={optionsOf(KINDS).filter(({ value }) => !inMaster || value !== "gradient")}
        onChange={reporting((kind: keyof typeof KINDS) => switchTo(kind, line))}
      />
      {stroke && (
        <>
          <PaintRows line={inMaster ? { ...line, gradient: undefined } : line} />
          <Field label={shared.width()}>
            <NumberField
              value={line.widthPt}
              min={0.25}
              max={MAX_WIDTH_PT}
              step={0.25}
              unit={shared.pt()}
              onChange={(widthPt) => queueLineChange({ widthPt })}
            />
          </Field>
          {!inMaster && <StyleRows line={line} />}
        </>
      )}
    </PaneSection>
  );
}
