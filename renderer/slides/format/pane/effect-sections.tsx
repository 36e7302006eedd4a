import type { Effects } from "../../../../pptx-runtime/contract/index.ts";
import { EMU_PER_PT } from "../../../../shared/index.ts";
import { Button, defineMessages, Field, Gallery, PaneSection, Popover } from "../../../ui-kit/index.ts";
import {
  applyShadowPreset,
  changeEffects,
  effectsOf,
  setGlowRadius,
  setPictureTransparency,
  setReflectionSize,
  setSoftEdge,
} from "../effects.ts";
import styles from "../format.module.css";
import { galleryShadowStyle, SHADOW_GROUPS, SHADOW_PRESETS, type Shadow } from "../shadows.ts";
import { type Formattable, isPicture } from "../targets.ts";
import { t as shared } from "../texts.ts";
import { AngleRow } from "./angle-row.tsx";
import { AmountRow, ColorRows, PointsRow, reporting } from "./fields.tsx";

const t = defineMessages({
  presets: ["预设", "Presets"],
  choosePreset: ["选择阴影…", "Choose a shadow…"],
  noShadow: ["无阴影", "No shadow"],
  blur: ["模糊", "Blur"],
  distance: ["距离", "Distance"],
  picture: ["图片", "Picture"],
});

const swatch = (boxShadow?: string) => (
  <span className={styles.shadowPreview}>
    <span style={{ boxShadow }} />
  </span>
);

const SHADOW_SECTIONS = [
  { title: t.noShadow, items: [{ id: "none", label: t.noShadow, preview: swatch() }] },
  ...SHADOW_GROUPS.map(({ title, presets }) => ({
    title,
    items: presets.map((preset) => ({ ...preset, preview: swatch(galleryShadowStyle(preset)) })),
  })),
];

function ShadowGallery() {
  const apply = reporting((picked: string) => applyShadowPreset(SHADOW_PRESETS.find(({ id }) => id === picked)));
  return (
    <Popover label={shared.shadow()} trigger={<Button icon="effects">{t.choosePreset()}</Button>}>
      {(close) => (
        <Gallery
          label={shared.shadow()}
          sections={SHADOW_SECTIONS}
          columns={5}
          itemWidth={48}
          itemHeight={48}
          onPick={(id) => {
            close();
            apply(id);
          }}
        />
      )}
    </Popover>
  );
}

function ShadowRows({ shown }: { readonly shown: Shadow }) {
  const change = (patch: (before: Shadow) => Partial<Shadow>) =>
    changeEffects(({ shadow }) => ({ shadow: { ...(shadow ?? shown), ...patch(shadow ?? shown) } }));
  return (
    <>
      <ColorRows color={shown.color} onChange={(recolor) => change(({ color }) => ({ color: recolor(color) }))} />
      <PointsRow label={t.blur()} value={shown.blurRad} onChange={(blurRad) => change(() => ({ blurRad }))} />
      <PointsRow label={t.distance()} value={shown.dist} onChange={(dist) => change(() => ({ dist }))} />
      <AngleRow value={shown.dirDeg} onChange={(dirDeg) => change(() => ({ dirDeg }))} />
    </>
  );
}

type Reflection = NonNullable<Effects["reflection"]>;

function ReflectionRows({ shown }: { readonly shown: Reflection }) {
  const change = (patch: Partial<Reflection>) =>
    changeEffects(({ reflection }) => ({ reflection: { ...(reflection ?? shown), ...patch } }));
  return (
    <>
      <AmountRow
        label={shared.transparency()}
        value={100 - shown.startA * 100}
        onChange={(percent) => change({ startA: 1 - percent / 100 })}
      />
      <PointsRow label={t.blur()} value={shown.blurRad} onChange={(blurRad) => change({ blurRad })} />
      <PointsRow label={t.distance()} value={shown.dist} onChange={(dist) => change({ dist })} />
    </>
  );
}

export function EffectSections({ node }: { readonly node: Formattable }) {
  const { shadow, glow, reflection, softEdge } = effectsOf(node);
  return (
    <>
      {isPicture(node) && (
        <PaneSection title={t.picture()}>
          <AmountRow
            label={shared.transparency()}
            value={100 - (node.opacity ?? 1) * 100}
            onChange={setPictureTransparency}
          />
          <AmountRow
            label={shared.softEdge()}
            value={(softEdge ?? 0) / EMU_PER_PT}
            unit={shared.pt()}
            onChange={setSoftEdge}
          />
        </PaneSection>
      )}
      <PaneSection title={shared.shadow()}>
        <Field label={t.presets()}>
          <ShadowGallery />
        </Field>
        {shadow && <ShadowRows shown={shadow} />}
      </PaneSection>
      <PaneSection title={shared.reflection()}>
        <AmountRow
          label={shared.size()}
          value={(reflection?.endPos ?? 0) * 100}
          onChange={(percent) => setReflectionSize(percent / 100)}
        />
        {reflection && <ReflectionRows shown={reflection} />}
      </PaneSection>
      <PaneSection title={shared.glow()}>
        <AmountRow
          label={shared.size()}
          value={(glow?.radius ?? 0) / EMU_PER_PT}
          unit={shared.pt()}
          onChange={setGlowRadius}
        />
        {glow && (
          <ColorRows
            color={glow.color}
            onChange={(recolor) =>
              changeEffects((before) => {
                const { color, radius } = before.glow ?? glow;
                return { glow: { color: recolor(color), radius } };
              })
            }
          />
        )}
      </PaneSection>
    </>
  );
}
