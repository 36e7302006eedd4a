import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { Button, Checkbox, Field, NumberField, PaneSection, RadioGroup, Select, SidePane } from "../../ui-kit/index.ts";
import { closePane, currentSlide, reportFailure, useEditor } from "../editor/index.ts";
import { ThemeColorButton } from "../format/index.ts";
import {
  applyBackgroundToAll,
  backgroundEditOf,
  colorOf,
  type Gradient,
  gradientOf,
  setBackground,
  setPictureBackground,
  t,
} from "./background.ts";
import styles from "./design.module.css";

const KINDS = ["solid", "gradient", "image"] as const;

const paint = (edit: Parameters<typeof setBackground>[0]) => setBackground(edit).catch(reportFailure);
const paintPicture = (...edit: Parameters<typeof setPictureBackground>) =>
  setPictureBackground(...edit).catch(reportFailure);

export function BackgroundPane() {
  const slide = useEditor(currentSlide);
  if (!slide) return null;
  const { background, bgOwn, bgGraphicsHidden = false } = slide;
  const kind = background.kind === "none" ? "solid" : background.kind;
  const choose = {
    solid: () => paint({ kind: "solid", color: colorOf(slide) }),
    gradient: () => paint(gradientOf(slide)),
    image: () => paintPicture("stretch", true),
  };
  const canRepeat = backgroundEditOf(slide, 0) !== undefined;
  const footer = (
    <div className={styles.buttons}>
      <Button
        disabled={!canRepeat}
        title={canRepeat ? undefined : t.cannotRepeat()}
        onClick={() => applyBackgroundToAll().catch(reportFailure)}
      >
        {t.toAll()}
      </Button>
      <Button disabled={!bgOwn} onClick={() => paint({ kind: "reset" })}>
        {t.reset()}
      </Button>
    </div>
  );
  return (
    <SidePane title={t.format()} onClose={closePane} footer={footer}>
      <PaneSection title={t.fill()}>
        <RadioGroup
          label={t.fill()}
          value={KINDS.find((known) => known === kind)}
          options={KINDS.map((value) => ({ value, label: t[value]() }))}
          onChange={(chosen) => choose[chosen]()}
        />
        {kind === "solid" && (
          <ColorField label={t.color()} value={colorOf(slide)} onPick={(color) => paint({ kind: "solid", color })} />
        )}
        {kind === "gradient" && <GradientFields slide={slide} />}
        {background.kind === "image" && (
          <>
            <Button icon="image" onClick={() => paintPicture(background.mode, true)}>
              {t.pick()}
            </Button>
            <Checkbox
              label={t.tile()}
              checked={background.mode === "tile"}
              onChange={(tiles) => paintPicture(tiles ? "tile" : "stretch", false)}
            />
          </>
        )}
        <Checkbox
          label={t.hideGraphics()}
          checked={bgGraphicsHidden}
          onChange={(hidden) => paint({ kind: "graphics", hidden })}
        />
      </PaneSection>
    </SidePane>
  );
}

function ColorField({ label, value, onPick }: { label: string; value: string; onPick: (color: string) => void }) {
  return (
    <Field label={label}>
      <ThemeColorButton value={value} onPick={({ color }) => onPick(color)} />
    </Field>
  );
}

function GradientFields({ slide }: { readonly slide: RenderSlide }) {
  const gradient = gradientOf(slide);
  const change = (patch: Partial<Gradient>) => paint({ ...gradient, ...patch });
  return (
    <>
      <ColorField label={t.from()} value={gradient.from} onPick={(from) => change({ from })} />
      <ColorField label={t.to()} value={gradient.to} onPick={(to) => change({ to })} />
      <Field label={t.type()}>
        <Select
          value={gradient.radial ? "radial" : "linear"}
          options={[
            { value: "linear", label: t.linear() },
            { value: "radial", label: t.radial() },
          ]}
          onChange={(type) => change({ radial: type === "radial" })}
        />
      </Field>
      {!gradient.radial && (
        <Field label={t.angle()}>
          <NumberField
            value={gradient.angleDeg}
            min={0}
            max={359}
            step={15}
            decimals={0}
            unit="°"
            onChange={(angleDeg) => change({ angleDeg })}
          />
        </Field>
      )}
    </>
  );
}
