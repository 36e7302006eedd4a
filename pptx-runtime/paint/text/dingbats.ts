/** Where a dingbat face is missing, its usual bullets and arrows are drawn as their likenesses in Unicode. */
import { getOrCreate } from "../../../shared/index.ts";
import { type Context2D, isolated } from "../surface.ts";

/** For each face, stretches of its encoding: the first code, and the characters from there on. */
// biome-ignore format: a face a line
const LIKENESSES: ReadonlyMap<string, readonly (readonly [number, string])[]> = new Map([
  ["wingdings", [[0x21, "✎✂✁"], [0x28, "☎✆✉"], [0x3f, "✍"], [0x45, "☜☞☝☟"], [0x4a, "☺"], [0x4c, "☹"], [0x51, "✈☼"], [0x6c, "●❍■□◻❑❒⬧⧫◆❖⬥"], [0x81, "①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿"], [0x9e, "·•▪○"], [0xa4, "◉◎○▪◻"], [0xaa, "✦★✶"], [0xd7, "◄➢▲▼"], [0xdf, "←→↑↓↖↗↙↘⬅➔⬆⬇"], [0xef, "⇦⇨⇧⇩⬄⇳"], [0xfb, "✗✓☒☑"]]],
  ["wingdings 2", [[0x4f, "✗✓☒☑"], [0x96, "•●●○"], [0xa0, "▪■■□"], [0xae, "◆"], [0xea, "★"]]],
  ["wingdings 3", [[0x21, "←→↑↓"], [0x70, "▲▼△▽◀▶◁▷"], [0x7c, "◂▸"], [0x83, "◀▶"]]],
  ["webdings", [[0x33, "◀▶▲▼"], [0x3c, "■●"], [0x61, "✓"], [0x63, "□"], [0x67, "■"], [0x6e, "⬤"], [0x72, "✕"]]],
]);
const PRIVATE_AREA = 0xf000;
const SAMPLE = "mli\uf06c\uf06e";

const installed = new Map<string, boolean>();

/** Text of any other family is returned as it is. */
export function legibleDingbats(ctx: Context2D, family: string, text: string): string {
  const stretches = LIKENESSES.get(family.toLowerCase());
  if (!stretches || getOrCreate(installed, family, () => isInstalled(ctx, family))) return text;
  return text.replaceAll(/[!-\xff\uf021-\uf0ff]/g, (char) => {
    const code = char.charCodeAt(0) % PRIVATE_AREA;
    const [first = 0, chars = ""] = stretches.findLast(([start]) => start <= code) ?? [];
    return chars[code - first] ?? "•";
  });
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
