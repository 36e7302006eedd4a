/** A deck with two shapes, a group and a picture with a plain background, and a second slide. */
import { createCanvas } from "@napi-rs/canvas";
import { type Box, buildDeck, groupXml, pictureXml, shapeXml, solidFillXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";

export const AT = { first: [70, 70], second: [330, 70], member: [70, 310], picture: [720, 300] } as const;

const box = (x: number, y: number, w: number, h: number): Box => [
  x * EMU_PER_PT,
  y * EMU_PER_PT,
  w * EMU_PER_PT,
  h * EMU_PER_PT,
];

export function discPng(width: number, height: number): Uint8Array {
  const canvas = createCanvas(width, height);
  const ctx = canvas.getContext("2d");
  ctx.fillStyle = "#DDE8F5";
  ctx.fillRect(0, 0, width, height);
  ctx.fillStyle = "#D9480F";
  ctx.arc(width / 2, height / 2, Math.min(width, height) / 3, 0, 2 * Math.PI);
  ctx.fill();
  return canvas.toBuffer("image/png");
}

export function formatDeck(): Uint8Array {
  const shape = (id: number, at: Box, rgb: string, text?: string) =>
    shapeXml({ id, box: at, properties: solidFillXml(rgb), text });
  const members = [shape(5, box(60, 300, 160, 120), "12B886"), shape(6, box(260, 300, 160, 120), "FAB005")];
  const shapes = [
    shape(2, box(60, 60, 200, 140), "74A9F7", "\n\n市场分析"),
    shape(3, box(320, 60, 200, 140), "7048E8"),
    groupXml(members, { id: 4, box: box(60, 300, 360, 120) }),
    pictureXml("rId2", { id: 7, box: box(560, 200, 320, 200) }),
  ];
  return buildDeck({
    slides: [
      { shapes, rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }] },
      shapeXml({ text: "附录" }),
    ],
    parts: { "ppt/media/image1.png": discPng(640, 400) },
  });
}
