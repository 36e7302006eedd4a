import type { RenderFill } from "../../../../pptx-runtime/render/portable.ts";
import { Button, Checkbox, defineMessages, PaneSection, RadioGroup } from "../../../ui-kit/index.ts";
import { changeFill, fillWithPicture } from "../fill.ts";
import { asFill, DEFAULT_FILL_COLOR, type Gradient, gradientOf, mainColor } from "../gradient.ts";
import { t as shared } from "../texts.ts";
import { AngleRow } from "./angle-row.tsx";
import { ColorRows, optionsOf, reporting } from "./fields.tsx";
import { GradientKinds } from "./gradient-kinds.tsx";
import { StopRows } from "./stop-rows.tsx";

const t = defineMessages({
  solid: ["纯色填充", "Solid fill"],
  gradient: ["渐变填充", "Gradient fill"],
  image: ["图片填充", "Picture fill"],
  choosePicture: ["更换图片…", "Choose another picture…"],
  tile: ["将图片平铺为纹理", "Tile picture as texture"],
});

const KINDS = { none: shared.noFill, solid: t.solid, gradient: t.gradient, image: t.image };

const colorIn = (fill: RenderFill) => mainColor(fill) ?? DEFAULT_FILL_COLOR;

const SWITCH_TO = {
  none: () => changeFill(() => "none"),
  solid: () => changeFill(colorIn),
  gradient: () => changeFill((before) => asFill(gradientOf(before))),
  image: () => fillWithPicture("stretch"),
};

function GradientRows({ gradient }: { readonly gradient: Gradient }) {
  const change = (patch: Partial<Gradient>) =>
    changeFill((before) => asFill({ ...(before.kind === "gradient" ? gradientOf(before) : gradient), ...patch }));
  return (
    <>
      <GradientKinds gradient={gradient} onChange={reporting((kind: Gradient["kind"]) => change({ kind }))} />
      {gradient.kind === "linear" && (
        <AngleRow value={gradient.angleDeg} onChange={(angleDeg) => change({ angleDeg })} />
      )}
      <StopRows stops={gradient.stops} onChange={(stops) => change({ stops })} />
    </>
  );
}

export function FillSection({ fill, inMaster }: { readonly fill: RenderFill; readonly inMaster: boolean }) {
  return (
    <PaneSection title={shared.fill()}>
      <RadioGroup
        label={shared.fill()}
        value={fill.kind === "pattern" ? null : fill.kind}
        options={optionsOf(KINDS).filter(({ value }) => !inMaster || value !== "image")}
        onChange={reporting((kind: keyof typeof KINDS) => SWITCH_TO[kind]())}
      />
      {fill.kind === "solid" && (
        <ColorRows color={fill.color} onChange={(change) => changeFill((before) => change(colorIn(before)))} />
      )}
      {fill.kind === "gradient" && <GradientRows gradient={gradientOf(fill)} />}
      {fill.kind === "image" && !inMaster && (
        <>
          <Button icon="image" onClick={reporting(() => fillWithPicture(fill.mode))}>
            {t.choosePicture()}
          </Button>
          <Checkbox
            label={t.tile()}
            checked={fill.mode === "tile"}
            onChange={reporting((tiles: boolean) => fillWithPicture(tiles ? "tile" : "stretch", fill.dataUrl))}
          />
        </>
      )}
    </PaneSection>
  );
}
