/** Replaces the characters of a missing dingbat font by similar ones of other fonts. */
import { dingbatLikeness } from "../../../ooxml/symbols/portable.ts";
import { getOrCreate } from "../../../shared/index.ts";
import { type Context2D, isolated } from "../surface.ts";

const SAMPLE = "mli\uf06c\uf06e";

const installed = new Map<string, boolean>();

/** Text of any other family is returned as it is. */
export function legibleDingbats(ctx: Context2D, family: string, text: string): string {
  const isDingbat = dingbatLikeness(family, SAMPLE) !== undefined;
  if (!isDingbat || getOrCreate(installed, family, () => isInstalled(ctx, family))) return text;
  return text.replaceAll(/[!-\xff\uf021-\uf0ff]/g, (char) => dingbatLikeness(family, char) ?? char);
}

function isInstalled(ctx: Context2D, family: string): boolean {
  const widths = new Set<number>();
  isolated(ctx, () => {
    for (const families of [`"${family}", monospace`, "monospace"]) {
      ctx.font = `100px ${families}`;
      widths.add(ctx.measureText(SAMPLE).width);
    }
  });
  return widths.size > 1;
}
