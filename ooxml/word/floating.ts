/** The positions of floating pictures and text boxes. */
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

const RELATIVE_TO_TEXT = { across: "column", down: "paragraph" };

/** The position of a shape in the older VML format, which stores it in the style. */
export function floatingShapePlace(shape: XmlElement): Floating | undefined {
  const style = new Map(
    (shape.attr("style") ?? "").split(";").map((rule) => {
      const [name = "", value = ""] = rule.split(":");
      return [name.trim(), value.trim()] as const;
    }),
  );
  const wrap = shape.child("w10:wrap")?.attr("type") ?? "none";
  if (style.get("position") !== "absolute" || wrap === "topAndBottom") return undefined;
  const distance = (direction: keyof typeof RELATIVE_TO_TEXT, margin: string, axis: string): Distance => {
    const from = style.get(`mso-position-${axis}-relative`) ?? "text";
    const align = style.get(`mso-position-${axis}`);
    return {
      from: from === "text" ? RELATIVE_TO_TEXT[direction] : from,
      offset: inPoints(style.get(margin)),
      ...(align && align !== "absolute" && { align }),
    };
  };
  return {
    across: distance("across", "margin-left", "horizontal"),
    down: distance("down", "margin-top", "vertical"),
    isWrapped: wrap !== "none",
    isBehind: Number(style.get("z-index")) < 0,
  };
}

const POINTS: Readonly<Record<string, number>> = { pt: 1, in: 72, cm: 72 / 2.54, mm: 7.2 / 2.54, px: 0.75 };

function inPoints(length = ""): number {
  const [, number = "", unit = ""] = /^(-?[\d.]+)([a-z]*)$/.exec(length) ?? [];
  return Number(number) * (POINTS[unit] ?? 1 / EMU_PER_POINT);
}
