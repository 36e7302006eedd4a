import { degreesAttr, fractionAttr, resolveColor, type Sides } from "../../../../ooxml/drawing/portable.ts";
import { leadingInt, type XmlElement } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE, compact } from "../../../../shared/index.ts";
import { parseAvLst } from "../drawing/adjust-values.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { TextStyleChain } from "../records/inheritance.ts";
import type { TextBodyModel, TextExtrusion, TextWarp } from "../records/text.ts";
import { ANCHOR_MAP, DEFAULT_BODY_INSETS, statedAutofit, statedInsets, verticalText } from "./body-properties.ts";
import { parseLstStyleLevels } from "./list-styles.ts";
import { parseParagraph } from "./paragraph.ts";

const DEFAULT_EXTRUSION_COLOR = "#808080";

type HandedDownAttr = "vert" | "rot" | "wrap" | "numCol" | "spcCol";

/** The properties that a text body inherits from its placeholder. */
interface InheritedBody {
  readonly insets: Partial<Sides> | undefined;
  readonly attr: (name: HandedDownAttr) => string | undefined;
}

/** Reads the text body of a shape or a cell. Its own list style has priority over the inherited ones. */
export function parseTextBody(
  txBody: XmlElement,
  ctx: SlideParseContext,
  layers: TextStyleChain = [],
  inherited?: InheritedBody,
): TextBodyModel {
  const bodyPr = txBody.child("a:bodyPr");
  const chain = [parseLstStyleLevels(txBody.child("a:lstStyle"), ctx.theme, ctx.mediaRels), ...layers];
  const shrink = bodyPr?.child("a:normAutofit");
  const stated = (name: HandedDownAttr) => bodyPr?.attr(name) ?? inherited?.attr(name);
  const columns = leadingInt(stated("numCol")) ?? 1;
  return compact({
    paragraphs: txBody.all("a:p").map((p) => parseParagraph(p, ctx, chain)),
    anchor: ANCHOR_MAP.get(bodyPr?.attr("anchor")),
    isCentered: bodyPr?.flag("anchorCtr") || undefined,
    rotationDeg: (leadingInt(stated("rot")) ?? 0) / ANGLE_UNITS_PER_DEGREE || undefined,
    isUpright: bodyPr?.flag("upright") || undefined,
    insets: { ...DEFAULT_BODY_INSETS, ...inherited?.insets, ...statedInsets(bodyPr) },
    autofit: statedAutofit(bodyPr) ?? "none",
    fontScale: positiveFraction(shrink, "fontScale"),
    lnSpcReduction: positiveFraction(shrink, "lnSpcReduction"),
    wrap: stated("wrap") !== "none",
    vert: verticalText(stated("vert")),
    numCol: columns > 1 ? columns : undefined,
    spcCol: columns > 1 ? (leadingInt(stated("spcCol")) ?? 0) : undefined,
    extrusion3d: bodyPr && parseExtrusion(bodyPr, ctx),
    warp: parseWarp(bodyPr?.child("a:prstTxWarp")),
  });
}

function positiveFraction(element: XmlElement | undefined, name: string): number | undefined {
  const value = fractionAttr(element, name) ?? 0;
  return value > 0 ? value : undefined;
}

function parseWarp(warp: XmlElement | undefined): TextWarp | undefined {
  const preset = warp?.attr("prst");
  if (!preset || preset === "textNoShape") return undefined;
  const { adj, adj1 = adj, adj2 } = parseAvLst(warp?.child("a:avLst")) ?? {};
  return compact<TextWarp>({ preset, adjust: adj1, adjust2: adj2 });
}

function parseExtrusion(bodyPr: XmlElement, ctx: SlideParseContext): TextExtrusion | undefined {
  const sp3d = bodyPr.child("a:sp3d");
  const depthEmu = sp3d?.int("extrusionH") ?? 0;
  if (depthEmu <= 0) return undefined;
  const rotation = bodyPr.at("a:scene3d", "a:camera", "a:rot");
  return {
    color: resolveColor(sp3d?.child("a:extrusionClr"), ctx) ?? DEFAULT_EXTRUSION_COLOR,
    depthEmu,
    latDeg: degreesAttr(rotation, "lat"),
    lonDeg: degreesAttr(rotation, "lon"),
  };
}
