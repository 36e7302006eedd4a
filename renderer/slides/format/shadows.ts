/** The shadow presets, and what the gallery shows of them. */
import type { Effects } from "../../../pptx-runtime/contract/index.ts";
import { EMU_PER_PT, RADIANS_PER_DEGREE, roundTo } from "../../../shared/index.ts";
import { defineMessages } from "../../ui-kit/index.ts";
import { recolored } from "./transparency.ts";

export type Shadow = NonNullable<Effects["shadow"]>;

export interface ShadowPreset {
  readonly id: string;
  readonly label: () => string;
  readonly shadow: Shadow;
  /** The preview in CSS, for a shadow that can't be derived from its direction. */
  readonly preview?: string;
}

const t = defineMessages({
  outer: ["外部", "Outer"],
  inner: ["内部", "Inner"],
  perspective: ["透视", "Perspective"],
  name: ["{kind}：{side}", "{kind}: {side}"],
  bottomRight: ["右下", "bottom right"],
  bottom: ["下", "bottom"],
  bottomLeft: ["左下", "bottom left"],
  right: ["右", "right"],
  center: ["居中", "centre"],
  left: ["左", "left"],
  topRight: ["右上", "top right"],
  top: ["上", "top"],
  topLeft: ["左上", "top left"],
});

const DIRECTIONS = [
  ["bottomRight", 45],
  ["bottom", 90],
  ["bottomLeft", 135],
  ["right", 0],
  ["center", undefined],
  ["left", 180],
  ["topRight", 315],
  ["top", 270],
  ["topLeft", 225],
] as const;

type Kind = "outer" | "inner" | "perspective";

function preset(kind: Kind, side: (typeof DIRECTIONS)[number][0], shadow: Shadow, preview?: string): ShadowPreset {
  const label = () => t.name({ kind: t[kind](), side: t[side]() });
  return { id: `${kind}-${side}`, label, shadow, ...(preview && { preview }) };
}

function cast(color: string, blurPt: number, distPt: number, dirDeg: number | undefined): Shadow {
  const dist = dirDeg === undefined ? 0 : distPt * EMU_PER_PT;
  return { color, blurRad: (dist ? blurPt : 2 * blurPt) * EMU_PER_PT, dist, dirDeg: dirDeg ?? 0 };
}

const FAINT = { color: "#00000033", blurRad: 6 * EMU_PER_PT, dist: 0, dirDeg: 0 };

export const SHADOW_GROUPS = [
  {
    title: t.outer,
    presets: DIRECTIONS.map(([side, dirDeg]) => preset("outer", side, cast("#00000066", 4, 3, dirDeg))),
  },
  {
    title: t.inner,
    presets: DIRECTIONS.map(([side, dirDeg]) =>
      preset("inner", side, { ...cast("#00000080", 5, 4, dirDeg), inner: true }),
    ),
  },
  {
    title: t.perspective,
    presets: [
      preset("perspective", "topLeft", { ...FAINT, sy: 0.23, kxDeg: 20, algn: "br" }, "-7px 3px 3px -3px"),
      preset("perspective", "topRight", { ...FAINT, sy: 0.23, kxDeg: -20, algn: "bl" }, "7px 3px 3px -3px"),
      preset(
        "perspective",
        "bottom",
        { ...FAINT, dist: 25 * EMU_PER_PT, dirDeg: 90, sx: 0.9, sy: -0.19, algn: "b" },
        "0 8px 3px -4px",
      ),
    ],
  },
];

export const SHADOW_PRESETS = SHADOW_GROUPS.flatMap((group) => group.presets);

/**
 * The shadow that a preset gives an element. A shadow that is there keeps its colour, and gets the preset's geometry
 * and transparency.
 */
export function shadowFromPreset({ shadow }: ShadowPreset, currentColor: string | undefined): Shadow {
  return { ...shadow, color: recolored(shadow.color, currentColor ?? shadow.color) };
}

export function galleryShadowStyle({ shadow: { inner, dist, dirDeg }, preview }: ShadowPreset): string {
  const along = (length: number) =>
    [Math.cos, Math.sin].map((part) => `${roundTo(part(dirDeg * RADIANS_PER_DEGREE) * length, 1)}px`).join(" ");
  const derived = inner ? `inset ${dist ? `${along(3)} 4px` : "0 0 5px"}` : dist ? `${along(2.8)} 3px` : "0 0 4px 1px";
  return `${preview ?? derived} var(--fp-gal-shadow)`;
}
