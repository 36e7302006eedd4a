/** The commands that move, turn and flip the selection. */
import type { PxRect } from "../../../pptx-runtime/render/portable.ts";
import { compact } from "../../../shared/index.ts";
import type { IconName } from "../../ui-kit/index.ts";
import {
  api,
  canEditSlide,
  type EditorCommand,
  type EditorState,
  editSlide,
  hasSelection,
  selectedNodes,
  shownSlide,
} from "../editor/index.ts";
import { type Axis, aligned, distributed } from "./alignment.ts";
import { canTurn, ON_SELECTION } from "./availability.ts";
import { placeElements } from "./place.ts";
import { type Frames, framesOf, mapFrames, shifted } from "./reframe.ts";
import { t } from "./texts.ts";

function placing(change: (frames: Frames, page: PxRect) => Frames) {
  return (state: EditorState) => {
    const slide = shownSlide(state);
    const page = slide && { x: 0, y: 0, w: slide.widthPx, h: slide.heightPx };
    return page && placeElements(change(framesOf(slide, state.selectedIds), page));
  };
}

const ALIGNMENTS = [
  ["left", "objectsLeft", "x", 0],
  ["center", "objectsCenter", "x", 0.5],
  ["right", "objectsRight", "x", 1],
  ["top", "objectsTop", "y", 0],
  ["middle", "objectsMiddle", "y", 0.5],
  ["bottom", "objectsBottom", "y", 1],
] as const;

export const ALIGN_COMMANDS = ALIGNMENTS.map(
  ([name, icon, axis, share]): EditorCommand => ({
    id: `arrange.align.${name}`,
    label: t[name],
    icon,
    ...ON_SELECTION,
    run: placing((frames, page) => aligned(frames, page, axis, share)),
  }),
);

function distribute(name: "across" | "down", icon: IconName, axis: Axis): EditorCommand {
  return {
    id: `arrange.distribute.${name}`,
    label: t[name],
    icon,
    enabled: (state) => state.selectedIds.length > 2,
    whyUnavailable: t.selectThree,
    run: placing((frames) => distributed(frames, axis)),
  };
}

export const DISTRIBUTE_COMMANDS = [
  distribute("across", "distributeHorizontally", "x"),
  distribute("down", "distributeVertically", "y"),
];

const mayTurn = (state: EditorState) => hasSelection(state) && selectedNodes(state).every(canTurn);

function whyNoTurn(state: EditorState): string {
  if (!hasSelection(state)) return t.selectFirst();
  return mayTurn(state) ? t.notInMaster() : t.cannotTurn();
}

const turned = (frames: Frames, degrees: number) =>
  mapFrames(frames, (frame) => ({ ...frame, rotationDeg: frame.rotationDeg + degrees }));

function rotate(name: "rotateRight" | "rotateLeft", degrees: number): EditorCommand {
  return {
    id: `arrange.${name}`,
    label: t[name],
    icon: name,
    enabled: mayTurn,
    whyUnavailable: whyNoTurn,
    run: placing((frames) => turned(frames, degrees)),
  };
}

function flip(name: "flipH" | "flipV", icon: IconName, axis: "h" | "v"): EditorCommand {
  return {
    id: `arrange.${name}`,
    label: t[name],
    icon,
    enabled: (state) => canEditSlide(state) && mayTurn(state),
    whyUnavailable: whyNoTurn,
    run({ selectedIds, enteredGroupId }) {
      const request = { sourceIds: [...selectedIds], axis, ...compact({ groupId: enteredGroupId ?? undefined }) };
      return editSlide((slideIndex) => api.flipElements({ slideIndex, ...request }));
    },
  };
}

export const TURN_COMMANDS = [
  rotate("rotateRight", 90),
  rotate("rotateLeft", -90),
  flip("flipH", "flipHorizontal", "h"),
  flip("flipV", "flipVertical", "v"),
];

const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] } as const;

type Arrow = readonly [x: number, y: number];

/** Resizes frames about their centres. The right arrow makes them wider, and the up arrow taller. */
function grown(frames: Frames, [x, y]: Arrow, share: number): Frames {
  return mapFrames(frames, (frame) => {
    const [w, h] = [frame.w * (1 + x * share), frame.h * (1 - y * share)];
    return { ...frame, x: frame.x + (frame.w - w) / 2, y: frame.y + (frame.h - h) / 2, w, h };
  });
}

/** What the arrows do with each modifier. The plain step is a twelfth of an inch on a wide slide. */
const ARROW_ACTIONS: Readonly<Record<string, (frames: Frames, arrow: Arrow) => Frames>> = {
  "": (frames, [x, y]) => shifted(frames, x * 6, y * 6),
  "Mod+": (frames, [x, y]) => shifted(frames, x * 0.5, y * 0.5),
  "Shift+": (frames, arrow) => grown(frames, arrow, 0.1),
  "Mod+Shift+": (frames, arrow) => grown(frames, arrow, 0.01),
};

const mayPlace = (state: EditorState) => hasSelection(state) && state.tool.kind !== "crop";

export const ARROW_COMMANDS: readonly EditorCommand[] = [
  ...Object.entries(ARROWS).flatMap(([arrow, direction]) =>
    Object.entries(ARROW_ACTIONS).map(([modifier, act]) => ({
      id: `arrange.${modifier}${arrow}`,
      label: t.nudge,
      keys: [modifier + arrow],
      enabled: mayPlace,
      run: placing((frames) => act(frames, direction)),
    })),
  ),
  ...([-1, 1] as const).map((step) => ({
    id: `arrange.turn.${step}`,
    label: t.rotate,
    keys: [step < 0 ? "Alt+ArrowLeft" : "Alt+ArrowRight"],
    enabled: (state: EditorState) => mayPlace(state) && mayTurn(state),
    run: placing((frames) => turned(frames, step * 15)),
  })),
];
