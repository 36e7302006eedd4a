/** The positions of floating pictures. */
import type { XmlElement } from "../xml/index.ts";

export interface Floating {
  readonly across: Distance;
  readonly down: Distance;
  /** Whether the text flows around the picture, instead of lying over or under it. */
  readonly isWrapped: boolean;
  readonly isBehind: boolean;
}

interface Distance {
  /** The reference of the position, such as `page`, `margin`, `column` or `paragraph`. */
  readonly from: string;
  /** The offset in points. */
  readonly offset: number;
  readonly align?: string;
}

const EMU_PER_POINT = 12_700;

/** The position of a `wp:anchor`. Undefined if the picture has the lines for itself. */
export function floatingPlace(anchor: XmlElement): Floating | undefined {
  if (anchor.child("wp:wrapTopAndBottom")) return undefined;
  return {
    across: distance(anchor.child("wp:positionH")),
    down: distance(anchor.child("wp:positionV")),
    isWrapped: !anchor.child("wp:wrapNone"),
    isBehind: anchor.flag("behindDoc") ?? false,
  };
}

function distance(position: XmlElement | undefined): Distance {
  const align = position?.child("wp:align")?.text.trim();
  const offset = Number.parseInt(position?.child("wp:posOffset")?.text ?? "", 10) || 0;
  return { from: position?.attr("relativeFrom") ?? "page", offset: offset / EMU_PER_POINT, ...(align && { align }) };
}
