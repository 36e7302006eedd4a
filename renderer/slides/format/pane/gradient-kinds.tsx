import { useLayoutEffect, useRef } from "react";
import { paintFill, rectFigure } from "../../../../pptx-runtime/paint/index.ts";
import { defineMessages, Field, Gallery } from "../../../ui-kit/index.ts";
import { pageSurface, requireContext } from "../../drawing/index.ts";
import styles from "../format.module.css";
import type { Gradient, GradientKind } from "../gradient.ts";
import { optionsOf } from "./fields.tsx";

const t = defineMessages({ kind: ["类型", "Type"] });

const KINDS = defineMessages({
  linear: ["线性", "Linear"],
  circle: ["射线", "Radial"],
  rect: ["矩形", "Rectangular"],
  shape: ["路径", "Path"],
});

const BOX = { w: 68, h: 44 };

/** A kind of gradient, painted as in a shape's fill. */
function KindPreview({ kind, stops }: Pick<Gradient, "kind" | "stops">) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const surface = pageSurface(requireContext(canvas.current?.getContext("2d") ?? null));
    const spread = kind !== "linear" && { radial: true as const, path: kind, center: { x: 0.5, y: 0.5 } };
    surface.ctx.clearRect(0, 0, BOX.w, BOX.h);
    paintFill(
      surface,
      rectFigure(surface.platform, BOX),
      { kind: "gradient", stops: [...stops], angleDeg: 45, ...spread },
      BOX,
    );
  }, [kind, stops]);
  return <canvas ref={canvas} width={BOX.w} height={BOX.h} className={styles.kindPreview} />;
}

export function GradientKinds({
  gradient,
  onChange,
}: {
  readonly gradient: Gradient;
  readonly onChange: (kind: GradientKind) => void;
}) {
  const items = optionsOf(KINDS).map(({ value: id, label }) => ({
    id,
    label,
    preview: <KindPreview kind={id} stops={gradient.stops} />,
  }));
  return (
    <Field label={t.kind()}>
      <Gallery
        label={t.kind()}
        sections={[{ items }]}
        selected={gradient.kind}
        columns={items.length}
        itemWidth={40}
        itemHeight={30}
        onPick={(picked) => onChange(items.find(({ id }) => id === picked)?.id ?? gradient.kind)}
      />
    </Field>
  );
}
