/** Decks of 1280 by 720 pixels, and a small template pack. */
import { EMU_PER_PX } from "../../../shared/index.ts";
import { type Box, buildDeck, pictureXml, shapeXml, solidFillXml, TINY_PNG, tableXml } from "../../testing/index.ts";

export const px = (x: number, y: number, w: number, h: number): Box => [
  x * EMU_PER_PX,
  y * EMU_PER_PX,
  w * EMU_PER_PX,
  h * EMU_PER_PX,
];

export const PNG_URL = `data:image/png;base64,${Buffer.from(TINY_PNG).toString("base64")}`;

export function moveTo(slide: number | string, x: number, el = "e_2") {
  return { op: "setTransform", target: { slide, el }, box: { x, y: 0, cx: 96, cy: 96 } };
}

export function textBox(text: string, y = 100) {
  return {
    op: "addElement",
    kind: "textbox",
    offset: { x: 80, y, cx: 600, cy: 60 },
    paragraphs: [{ runs: [{ text }] }],
  };
}

const run = (text: string, attributes: string) => `<a:r><a:rPr lang="en-US" ${attributes}/><a:t>${text}</a:t></a:r>`;

function titleXml(text: string, pt: number): string {
  return shapeXml({ id: 2, box: px(60, 40, 1100, 60), paragraphs: `<a:p>${run(text, `sz="${pt * 100}"`)}</a:p>` });
}

/**
 * A report in which all titles are e_2. Page 1 has runs with several formats (e_3) and a picture (e_4), page 2 three
 * different cards, and page 3 a table.
 */
export function reportDeck(): Uint8Array {
  const mixed = `<a:p>${run("Say Hel", 'b="1"')}${run("lo to AI", 'i="1"')}</a:p>`;
  const cards = [px(100, 200, 200, 150), px(320, 210, 180, 150), px(560, 205, 200, 160)].map((box, at) =>
    shapeXml({ id: 3 + at, box, properties: solidFillXml("DDEEFF"), text: `Card ${at}` }),
  );
  const table = tableXml([["AI share", "42"]], { id: 3, box: px(100, 140, 500, 60) });
  return buildDeck({
    slides: [
      {
        shapes: [
          titleXml("Annual report", 26),
          shapeXml({ id: 3, box: px(60, 130, 600, 50), paragraphs: mixed }),
          pictureXml("rId2", { id: 4, box: px(900, 400, 200, 200) }),
        ],
        rels: [{ id: "rId2", type: "image", target: "../media/image1.png" }],
      },
      { shapes: [titleXml("Three pillars", 20), ...cards] },
      { shapes: [titleXml("Figures", 22), table] },
    ],
    parts: { "ppt/media/image1.png": TINY_PNG },
  });
}

/** A template whose pages have the names of their roles and the marker. */
export function templateDeck(...roles: string[]): Uint8Array {
  const marker = shapeXml({ id: 3, box: px(1100, 680, 150, 36), text: "AI生成" });
  return buildDeck({ slides: roles.map((text) => shapeXml({ id: 2, box: px(60, 680, 300, 36), text }) + marker) });
}

export const PACK_GEOMETRY = {
  canvas: { width: 1280, height: 720 },
  contentRegion: { x: 60, y: 60, cx: 1160, cy: 580 },
};

export function packManifest(chrome: object = {}): string {
  const fields = { footer: { box: { x: 60, y: 680, cx: 1200, cy: 36 } } };
  const primitives = [{ id: "panel", fill: "#eef2f7", stroke: "red" }];
  return JSON.stringify({ schemaVersion: 1, chrome: { ...PACK_GEOMETRY, fields, primitives, ...chrome } });
}

export function pagePlan(...roles: string[]): string {
  return JSON.stringify({ pages: roles.map((role, at) => ({ index: at + 1, role, cell: 3 + (at % 7), blocks: 2 })) });
}

const STOPS = [0, 100].map((position_pct) => ({ position_pct, color: "#000000", opacity_pct: 20 + position_pct / 5 }));

export const ROLE_BACKGROUNDS = {
  variants: [
    {
      page_role: "cover",
      layers: [
        { kind: "gradient", z_index: 2, fill: { gradient: { angle_deg: 90, stops: STOPS } } },
        { kind: "image", z_index: 1, asset_path: "assets/cover.png" },
        { kind: "solid", z_index: 0, fill: { color: "#DCE6F2" } },
      ],
    },
  ],
};
