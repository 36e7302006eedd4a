/** Keeps the words in the shapes of diagrams readable, since agents can't change their colours. */
import { contrastRatio, resolveSchemeColor, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { xmlTag } from "../../../../ooxml/index.ts";
import { COLOR, colorOf, firstColorIn } from "./color-elements.ts";
import { itemsOf, rewriteItems, WORDS_LOOK } from "./page-items.ts";

const READABLE = 4.5;

type Drawing = readonly [xml: string, theme: ThemeModel];

/** Gives words that have become harder to read on their shape the theme's light or dark colour. */
export function keepingWords([before, old]: Drawing, [after, theme]: Drawing): string {
  const [was, is] = [itemsOf(before), itemsOf(after)];
  const rewriteShape = (shape: string, at: number) => {
    const [ground, earlier] = [firstColorIn(is[at]?.fill ?? "", theme), firstColorIn(was[at]?.fill ?? "", old)];
    if (!ground || !earlier) return shape;
    const contrastWith = (color: string) => contrastRatio(color, ground);
    const best = ["lt1", "dk1"].toSorted(
      (a, b) =>
        contrastWith(resolveSchemeColor(b, theme) ?? "#000000") -
        contrastWith(resolveSchemeColor(a, theme) ?? "#000000"),
    )[0];
    const colorsBefore = wordColors(was[at]?.xml ?? "", old);
    let count = 0;
    return shape.replace(WORDS_LOOK, (look) =>
      look.replace(COLOR, (element: string, kind?: string) => {
        const [color, previous] = [kind && colorOf(element, theme), colorsBefore[count++]];
        if (!color || !previous) return element;
        const isFainter = contrastWith(color) < Math.min(READABLE, contrastRatio(previous, earlier));
        return isFainter ? xmlTag("a:schemeClr", { val: best }) : element;
      }),
    );
  };
  return rewriteItems(after, rewriteShape, (rest) => rest);
}

function wordColors(shape: string, theme: ThemeModel): (string | undefined)[] {
  return (shape.match(WORDS_LOOK) ?? []).flatMap((look) =>
    (look.match(COLOR) ?? []).map((element) => colorOf(element, theme)),
  );
}
