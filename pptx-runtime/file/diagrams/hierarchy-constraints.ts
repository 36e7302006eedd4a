/** Reads the sizes of an organisation chart that come from its layout definition. */

/** The sizes, in box widths. */
export interface HierConstraints {
  /** The height of a box. */
  readonly boxAspect: number;
  /** The minimum distance between adjacent subtrees. */
  readonly sibSp: number;
  /** The gap between rows. */
  readonly sp: number;
  /** The distance from the edge of the parent's box to the vertical line of a hanging branch. */
  readonly trunkOff: number;
  /** The distance from the parent's centre to the centres of its hanging children. */
  readonly hangIndent: number;
  /** The maximum font size in points. */
  readonly fontMax: number;
}

const BOX_HEIGHT =
  /<dgm:constr type="h" for="des" forName="rootComposite1?"[^>]*?refForName="rootComposite1?"[^>]*?fact="([\d.]+)"/;
const SIBLING_SPACE = /<dgm:constr type="sibSp"[^>]*?refForName="rootComposite1?"[^>]*?fact="([\d.]+)"/;
const ROW_SPACE = /<dgm:constr type="sp" for="des" forName="hierRoot1"[^>]*?fact="([\d.]+)"/;
const CONNECTOR_WIDTH = /<dgm:constr type="w" for="ch" forName="rootConnector1?"[^>]*?fact="([\d.]+)"/;
const FONT_SIZE = /<dgm:constr type="primFontSz"[^>]*?val="([\d.]+)"/;

export function parseHierConstraints(layoutXml = ""): HierConstraints {
  const declared = (constraint: RegExp, fallback: number) => {
    const value = Number.parseFloat(constraint.exec(layoutXml)?.[1] ?? "");
    return Number.isFinite(value) && value > 0 ? value : fallback;
  };
  return {
    boxAspect: declared(BOX_HEIGHT, 0.5),
    sibSp: declared(SIBLING_SPACE, 0.21),
    sp: declared(ROW_SPACE, 0.21),
    trunkOff: declared(CONNECTOR_WIDTH, 0.2) / 2,
    hangIndent: 0.25,
    fontMax: declared(FONT_SIZE, 65),
  };
}
