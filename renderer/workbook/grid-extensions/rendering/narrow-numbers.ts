import { CellValueType } from "@univerjs/core";
import { FontCache, Text } from "@univerjs/engine-render";

/** Fonts that stand in for those of a file are a little wider at times. */
const TOLERANCE = 1.04;

/** A number that is cut off reads as another one. Where its column is too narrow, the cell says so. */
export function numberWithin(text: string, fontStyle: string, width: number): string {
  const widthOf = (shown: string) => FontCache.getMeasureText(shown, fontStyle).width;
  if (widthOf(text) <= width * TOLERANCE) return text;
  return "#".repeat(Math.max(1, Math.floor(width / widthOf("#"))));
}

let isPatched = false;

export function patchNarrowNumbers(): void {
  if (isPatched) return;
  isPatched = true;
  const draw = Text.drawWith;
  Text.drawWith = function (this: typeof Text, context, props, layout) {
    if (props.cellValueType !== CellValueType.NUMBER) return draw.call(this, context, props, layout);
    const text = numberWithin(props.text, props.fontStyle, props.width);
    return draw.call(this, context, { ...props, text, warp: false });
  };
}
