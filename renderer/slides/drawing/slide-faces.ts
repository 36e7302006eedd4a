import type { RenderNode, RenderSlide, TextLayout } from "../../../pptx-runtime/render/portable.ts";

/** One key for each family and style that the slide's text is drawn in. */
export function facesOf({ nodes }: RenderSlide): Set<string> {
  const faces = new Set<string>();
  const add = ({ fontFamily = "", bold = false, italic = false }) => faces.add(`${fontFamily}|${bold}|${italic}`);
  const addText = (text: TextLayout | undefined) => {
    for (const { runs } of text?.lines ?? []) runs.forEach(add);
  };
  const addNode = (node: RenderNode) => {
    if (node.type === "shape" || node.type === "text") addText(node.text);
    else if (node.type === "table") for (const cell of node.cells) addText(cell.text);
    else if (node.type === "chart") node.labels.forEach(add);
    else if (node.type === "group") node.children.forEach(addNode);
  };
  nodes.forEach(addNode);
  return faces;
}
