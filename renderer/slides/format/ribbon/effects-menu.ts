import { EMU_PER_PT } from "../../../../shared/index.ts";
import { defineMessages, type MenuEntry, type RibbonItem } from "../../../ui-kit/index.ts";
import type { EditorCommand, EditorState } from "../../editor/index.ts";
import { applyShadowPreset, effectsOf, setGlowRadius, setReflectionSize, setSoftEdge } from "../effects.ts";
import { openEffectOptions } from "../pane-state.ts";
import { SHADOW_GROUPS, type ShadowPreset } from "../shadows.ts";
import { availableFor, isFormattable, isPicture, targetsOf } from "../targets.ts";
import { t as shared } from "../texts.ts";

const t = defineMessages({
  shapeEffects: ["形状效果", "Shape Effects"],
  tight: ["紧密映像", "Tight reflection"],
  half: ["半映像", "Half reflection"],
  full: ["全映像", "Full reflection"],
});

function shownEffects(state: EditorState) {
  const [node] = targetsOf(state, isFormattable);
  return node ? effectsOf(node) : {};
}

function shadowCommand(preset?: ShadowPreset): EditorCommand {
  const id = `format.shadow.${preset?.id ?? "none"}`;
  return { id, label: preset?.label ?? shared.none, run: () => applyShadowPreset(preset) };
}

function sizes(
  name: string,
  points: readonly number[],
  shownEmu: (state: EditorState) => number | null | undefined,
  apply: (points: number) => unknown,
): EditorCommand[] {
  return [0, ...points].map((n) => ({
    id: `format.${name}.${n}`,
    label: n ? () => shared.points({ n }) : shared.none,
    checked: (state) => Math.abs((shownEmu(state) ?? 0) / EMU_PER_PT - n) < 0.01,
    run: () => apply(n),
  }));
}

const SHADOWS: readonly MenuEntry<EditorState>[] = [
  shadowCommand(),
  ...SHADOW_GROUPS.map(({ title, presets }) => ({
    kind: "submenu" as const,
    label: title,
    items: presets.map(shadowCommand),
  })),
];

const REFLECTIONS = (
  [
    [0, shared.none],
    [0.35, t.tight],
    [0.55, t.half],
    [0.9, t.full],
  ] as const
).map(
  ([endPos, label]): EditorCommand => ({
    id: `format.reflection.${endPos}`,
    label,
    checked: (state) => (shownEffects(state).reflection?.endPos ?? 0) === endPos,
    run: () => setReflectionSize(endPos),
  }),
);

const GLOWS = sizes("glow", [5, 8, 11, 18], (state) => shownEffects(state).glow?.radius, setGlowRadius);
const SOFT_EDGES = sizes("softEdge", [2.5, 5, 10, 25], (state) => shownEffects(state).softEdge, setSoftEdge);

export const effectsMenu = {
  kind: "menu",
  label: t.shapeEffects,
  icon: "effects",
  ...availableFor(isFormattable),
  items: [
    { kind: "submenu", label: shared.shadow, items: SHADOWS },
    { kind: "submenu", label: shared.reflection, items: REFLECTIONS },
    { kind: "submenu", label: shared.glow, items: GLOWS },
    {
      kind: "submenu",
      label: shared.softEdge,
      items: SOFT_EDGES,
      hidden: (state) => targetsOf(state, isPicture).length === 0,
    },
    "separator",
    openEffectOptions,
  ],
} as const satisfies RibbonItem<EditorState>;
