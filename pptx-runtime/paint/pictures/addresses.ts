import type { ChartRenderNode, RenderFill, RenderNode, RenderSlide, TextLayout } from "../../render/portable.ts";

/**
 * The addresses of all pictures that are needed to paint these slides. With `onlyRepeated`, these are only the pictures
 * whose own size determines how often they are repeated. The others can be replaced by smaller versions.
 */
export function collectSlideImageUrls(slides: readonly RenderSlide[], { onlyRepeated = false } = {}): Set<string> {
  const urls = new Set<string>();
  const add = (url: string | undefined, isRepeated = false) => {
    if (url && (isRepeated || !onlyRepeated)) urls.add(url);
  };
  const addFills = (fills: readonly (RenderFill | undefined)[]) => {
    for (const fill of fills) if (fill?.kind === "image") add(fill.dataUrl, Boolean(fill.tile || fill.pile));
  };
  const addText = (text: TextLayout | undefined) => {
    for (const { dataUrl, texture } of text?.lines.flatMap(({ runs }) => runs) ?? []) {
      add(dataUrl);
      if (texture) addFills([texture]);
    }
  };
  const addNode = (node: RenderNode) => {
    addFills(fillsOf(node));
    if (node.type === "shape" || node.type === "text") addText(node.text);
    if (node.type === "table") for (const cell of node.cells) addText(cell.text);
    if (node.type === "picture") add(node.dataUrl);
    if (node.type === "group") node.children.forEach(addNode);
    if (node.type === "chart") node.over?.forEach(addNode);
  };
  for (const { background, nodes } of slides) {
    addFills([background]);
    nodes.forEach(addNode);
  }
  return urls;
}

function markFills({ bars, swatches, wedges = [], markers, polylines }: ChartRenderNode): (RenderFill | undefined)[] {
  const marks = [...bars, ...swatches, ...wedges, ...markers];
  return [...marks.map(({ fill }) => fill), ...polylines.map(({ areaFill }) => areaFill)];
}

function fillsOf(node: RenderNode): (RenderFill | undefined)[] {
  switch (node.type) {
    case "shape":
    case "text":
      return [node.fill, node.fillOverlay];
    case "picture":
      return [node.fill];
    case "table":
      return [node.bgFill, ...node.cells.map((cell) => cell.fill)];
    case "chart":
      return [node.bgFill, node.plotRect?.fill, ...markFills(node)];
    case "group":
    case "placeholder-chip":
      return [];
  }
}
