/** Who leaves a text's colour open gets the template's, which the page's ground or a card's own fill may swallow. */
import { centreInside } from "../../analysis/index.ts";
import { contrastRatio, luminance } from "../../file/portable.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PageLook } from "./deck-looks.ts";
import { boxOf, runsOf } from "./sent-texts.ts";

const READABLE = 4.5;
/** A colour that was sent stays, unless it all but vanishes. */
const VISIBLE = 3;

/** `below` are drawn before it. */
export function inReadableInk(op: OpRecord, below: readonly OpRecord[], house: PageLook): OpRecord {
  const ground = groundOf(op, below, house);
  const level = typeof ground === "string" ? luminance(ground) : undefined;
  if (op.op !== "addElement" || !Array.isArray(op.paragraphs) || level === undefined) return op;
  const isSeen = (color: unknown) =>
    typeof color === "string" ? contrastRatio(color, level) >= VISIBLE : contrastRatio(house.ink, level) >= READABLE;
  if (op.paragraphs.flatMap(runsOf).every(({ color }) => isSeen(color))) return op;
  const ink = [house.detail.color, house.ink, "#FFFFFF"].find(
    (color) => color && contrastRatio(color, level) >= READABLE,
  );
  const paragraphs = op.paragraphs.map((paragraph) => ({
    ...paragraph,
    runs: runsOf(paragraph).map((run) => (isSeen(run.color) ? run : { ...run, color: ink ?? "#000000" })),
  }));
  return { ...op, paragraphs };
}

/** Nothing can be said of pictures and gradients that were sent. */
function groundOf(op: OpRecord, below: readonly OpRecord[], { background, paper, isBusy }: PageLook): unknown {
  const box = boxOf(op);
  const holds = (other: OpRecord) => {
    const ground = other.kind === "textbox" && !other.fill ? undefined : boxOf(other);
    return box !== undefined && ground !== undefined && centreInside(box, ground);
  };
  const card = below.findLast(holds);
  return op.fill ?? (card ? card.fill : isBusy ? paper : background);
}
