/** Layouts with items next to one another. */
import type { DiagramBox } from "../boxes.ts";
import { dgmTint } from "../colors.ts";
import { bulletTexts, dgmBulletLines, fitSize, fittedBullets, fittedTexts, plainLines } from "../text-fit.ts";
import { colorOf, type Diagram, eachRoot, extent, headAndItems, listLook, share } from "./family.ts";

/** A header over a pale list. */
export function columns(diagram: Diagram): DiagramBox[] {
  const { roots, width, height } = diagram;
  const [gap, top, usable] = [0.055 * height, 0.04 * height, 0.92 * height];
  const w = Math.min(share(width, roots.length, gap), 0.52 * usable);
  const left = (width - extent(w, roots.length, gap)) / 2;
  const head = 0.18 * usable;
  const body = usable - head - 0.01 * height;
  return eachRoot(diagram, (node, index, fill) => {
    const x = left + index * (w + gap);
    return [
      { rect: [x, top, w, head], fill, lines: fittedTexts(node, head, 20) },
      {
        rect: [x, top + usable - body, w, body],
        ...listLook(node, fill, 0.2),
        align: "l",
        anchor: "t",
        lines: fittedBullets(node, body, 16),
      },
    ];
  });
}

/** Pillars between a roof and a base. */
export function tableList(diagram: Diagram): DiagramBox[] {
  const { width, height, colors } = diagram;
  const [head, items] = headAndItems(diagram);
  const fill = colorOf(head, 0, colors);
  const [roof, pillar, gap] = [0.28 * height, 0.62 * height, 0.012 * width];
  const w = share(width, Math.max(items.length, 1), gap);
  return [
    { rect: [0, 0, width, roof], fill, lines: fittedTexts(head, roof) },
    ...items.map<DiagramBox>((item, index) => ({
      rect: [index * (w + gap), roof + 0.012 * height, w, pillar],
      fill: colorOf(item, index + 1, colors),
      lines: fittedTexts(item, pillar),
    })),
    { rect: [0, 0.945 * height, width, 0.055 * height], fill },
  ];
}

/** A row of empty picture placeholders, each above its text. */
export function pictureList(diagram: Diagram): DiagramBox[] {
  const { roots, width, height, colors } = diagram;
  const [band, gap] = [0.44 * height, 0.03 * width];
  const w = share(0.96 * width, roots.length, gap);
  const bodyTop = band + 0.02 * height;
  const body = height - bodyTop;
  const items = eachRoot(diagram, (node, index, fill) => {
    const x = 0.02 * width + index * (w + gap);
    const size = fitSize(body, node.texts.length + bulletTexts(node).length, 18);
    const lines = [...plainLines(node.texts, size), ...dgmBulletLines(node, 0.85 * size)];
    return [
      { rect: [x, 0.12 * band, w, 0.76 * band], prst: "roundRect", fill: dgmTint(colors[0], 0.12) },
      { rect: [x, bodyTop, w, body], prst: "roundRect", fill, align: "l", anchor: "t", lines },
    ];
  });
  return [{ rect: [0, 0, width, band], prst: "roundRect", fill: dgmTint(colors[0], 0.25) }, ...items];
}
