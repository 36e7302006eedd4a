/** Normalises colours, so that they can be compared: "#" and six digits in upper case. */
import { compact } from "../../../shared/index.ts";
import type { RenderFill, RenderNode } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { tally } from "../tally.ts";
import { layoutOf, runsOf } from "./node-text.ts";

export interface NodeColors {
  readonly fill?: string;
  readonly strokeColor?: string;
  /** The colour of most characters. */
  readonly textColor?: string;
}

/** The colour without its alpha value. Undefined for any other notation. */
export function hex6(color: string | undefined): string | undefined {
  return color
    ?.trim()
    .match(/^#[0-9a-f]{6}/i)?.[0]
    .toUpperCase();
}

export function solidHex6(fill: RenderFill): string | undefined {
  return fill.kind === "solid" ? hex6(fill.color) : undefined;
}

export function nodeColors(node: RenderNode): NodeColors {
  if (node.type === "picture") return compact({ strokeColor: hex6(node.stroke?.color) });
  if (!isShapeNode(node)) return {};
  return compact({
    fill: solidHex6(node.fill),
    strokeColor: hex6(node.stroke?.color),
    textColor: dominantTextColor(node),
  });
}

function dominantTextColor(node: RenderNode): string | undefined {
  const runs = runsOf(layoutOf(node)).filter(({ isBullet, text }) => !isBullet && text !== "");
  return tally(runs.map(({ color, text }) => [hex6(color), text.length]))[0]?.[0];
}
