import type { IconName } from "../../ui-kit/index.ts";
import { api, currentSlide, type EditorCommand, editSlide, inOneStep } from "../editor/index.ts";
import { ON_TOP_LEVEL } from "./availability.ts";
import { t } from "./texts.ts";

type Direction = "front" | "forward" | "backward" | "back";

/** The elements to move, in the order that keeps the chosen ones in sequence. `stack` begins with the lowest. */
export function restackingOrder(stack: readonly string[], chosen: readonly string[], dir: Direction): string[] {
  const nearestFirst = dir === "front" || dir === "forward" ? stack.toReversed() : stack;
  const firstOther = nearestFirst.findIndex((id) => !chosen.includes(id));
  const isChosen = (id: string) => chosen.includes(id);
  const movable = firstOther < 0 ? [] : nearestFirst.slice(firstOther).filter(isChosen);
  if (dir === "forward" || dir === "backward" || movable.length === 0) return movable;
  return nearestFirst.filter(isChosen).reverse();
}

function restack(dir: Direction, icon: IconName, ...keys: string[]): EditorCommand {
  return {
    id: `arrange.${dir}`,
    label: t[dir],
    icon,
    keys,
    inTextFields: false,
    ...ON_TOP_LEVEL,
    run(state) {
      const stack = currentSlide(state)?.nodes.flatMap((node) => (node.decoration ? [] : node.sourceId)) ?? [];
      const ids = restackingOrder(stack, state.selectedIds, dir);
      const move = (sourceId: string) =>
        editSlide((slideIndex) => api.reorderElement({ slideIndex, sourceId, dir }), state);
      return inOneStep(async () => {
        for (const id of ids) await move(id);
      });
    },
  };
}

export const ORDER_COMMANDS = [
  restack("front", "bringToFront", "Mod+Shift+]", "Mod+Alt+Shift+]"),
  restack("forward", "bringForward", "Mod+Alt+]"),
  restack("backward", "sendBackward", "Mod+Alt+["),
  restack("back", "sendToBack", "Mod+Shift+[", "Mod+Alt+Shift+["),
];
