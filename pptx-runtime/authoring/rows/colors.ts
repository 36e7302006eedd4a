/** Keeps the colours of a row in order: those that its entries have by turns, and those that an agent has chosen. */
import { contrastRatio, luminance } from "../../../ooxml/drawing/portable.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { Batch } from "./batch.ts";
import { leavesOf } from "./joining.ts";
import type { NewRow } from "./layout.ts";
import type { Row } from "./row.ts";

/** With fewer entries, the one in the middle may be set off from the others. */
const MOST = 4;
/** The contrast that large type needs. */
const READABLE = 3;
/** The contrast below which letters can't be read in the colour that an agent has chosen for them. */
const LOST = 2;

/** The colours of an entry's elements. */
export function lookOf(row: Row, at: number, batch: Batch): string {
  const colors = leavesOf(row, at, batch).map(({ info }) => [info.type, info.fill, info.strokeColor, info.textColor]);
  return JSON.stringify(colors);
}

/** Whether every other entry has the same colours, and those between them have others. */
export function hasColorsByTurns(row: Row, batch: Batch): boolean {
  const looks = row.entries.map((_, at) => lookOf(row, at, batch));
  const areInOneLine = row.columns >= looks.length;
  return (
    areInOneLine && looks.length >= MOST && looks[0] !== looks[1] && looks.every((look, at) => look === looks[at % 2])
  );
}

/** Gives entries that have changed their turn the colours of their neighbours. */
export function turnedColors({ row, batch, entries }: NewRow): OpRecord[] {
  const isInTurn = ({ at }: { readonly at: number }, index: number) => (at - index) % 2 === 0;
  // If the agent has chosen another colour for a new entry, it may have chosen the order as well.
  const isChosen = entries.some((entry, index) => entry.drawn && !isInTurn(entry, index));
  if (isChosen || !hasColorsByTurns(row, batch)) return [];
  return entries.flatMap((entry, index) => {
    if (entry.drawn || isInTurn(entry, index)) return [];
    const peers = leavesOf(row, entry.at === 0 ? 1 : entry.at - 1, batch);
    return leavesOf(row, entry.at, batch).flatMap(({ info, role }): OpRecord[] => {
      const peer = peers.find((leaf) => leaf.role === role)?.info;
      if (!peer || batch.deleted.has(info)) return [];
      const to = { target: { slide: batch.slide, el: info.id }, ...(info.groupId && { group: info.groupId }) };
      const { fill, textColor: color } = peer;
      return [
        ...(fill && info.fill !== fill ? [{ op: "setFill", ...to, fill, themed: true }] : []),
        ...(color && info.textColor !== color ? [{ op: "setFont", ...to, font: { color }, themed: true }] : []),
      ];
    });
  });
}

/**
 * Black or white for a text that can't be read on a new fill. Undefined if it can. If the agent has chosen the text's
 * colour, less contrast is enough.
 */
export function readableOn(fill: string, color: string | undefined, isChosen = false): string | undefined {
  const level = luminance(fill);
  const least = isChosen ? LOST : READABLE;
  if (level === undefined || !color || contrastRatio(color, level) >= least) return undefined;
  return contrastRatio("#FFFFFF", level) >= READABLE ? "#FFFFFF" : "#000000";
}
