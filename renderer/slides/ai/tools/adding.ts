/** Tools that add elements, each in a box that the model gives or leaves to us. */
import { z } from "zod";
import { regionOf } from "../../../../pptx-runtime/analysis/index.ts";
import { freePlace, NO_ROOM } from "../../../../pptx-runtime/authoring/portable.ts";
import type { RenderSlide, SlidesArg } from "../../../../pptx-runtime/contract/index.ts";
import { compact } from "../../../../shared/index.ts";
import { api, editSlide, FIT_WIDTH } from "../../editor/index.ts";
import { naturalSize } from "../../pictures/index.ts";
import { readPicture } from "../attachments.ts";
import { auditChange } from "./audit.ts";
import { copiedPictureAt } from "./copied-pictures.ts";
import { t } from "./labels.ts";
import { applyOps, drawOps } from "./ops.ts";
import { givenBox, type PlacementBox } from "./placement.ts";
import { attachmentAt, defineTool, edit, readSlide, slideIndex, type ToolCall, withoutScope } from "./tool.ts";
import { allowWebPictures } from "./web-pictures.ts";

/** The smallest free part for a chart or a table, relative to the slide. */
const BLOCK_ROOM = { w: 0.35, h: 0.3 };

const length = z.number().optional();
const color = z
  .string()
  .regex(/^#[0-9A-Fa-f]{6}$/)
  .optional();

const placed = z.object({
  slideIndex,
  xPx: length.describe(
    "Give all four sides of the box, or none for free room. Without a box, a text or shape also continues a row of cards or steps: send all texts of the new entry at once, a line each. With the box of an entry that is there, it takes its place, and the others move on",
  ),
  yPx: length,
  wPx: length,
  hPx: length,
});
type Placed = z.infer<typeof placed>;

const lettering = z.object({
  fontSizePt: z.number().min(1).max(400).optional(),
  color,
  bold: z.boolean().optional(),
  align: z.enum(["left", "center", "right"]).optional(),
});

/** Adds a text or a shape. Without a box, it continues a row of its likes, or takes free room. */
async function insert(input: Placed, kind: string, fields: object, call: ToolCall): Promise<string> {
  const given = givenBox(await readSlide(input.slideIndex), input);
  const offset = given && { offset: { x: given.xPx, y: given.yPx, cx: given.wPx, cy: given.hPx } };
  return drawOps(
    [compact({ op: "addElement", target: { slide: input.slideIndex }, kind, ...offset, ...fields })],
    call,
  );
}

async function boxOf(input: Placed): Promise<PlacementBox> {
  const slide = await readSlide(input.slideIndex);
  return givenBox(slide, input) ?? freeBox(slide);
}

function freeBox(slide: RenderSlide, least?: { readonly w: number; readonly h: number }): PlacementBox {
  const free = freePlace(slide, least)?.box;
  if (!free) throw new Error(NO_ROOM);
  return { xPx: free.x, yPx: free.y, wPx: free.w, hPx: free.h };
}

type Block = SlidesArg<"planBlock">["block"];

/**
 * Inserts a chart or a table in the deck's own sizes and colours. Without a box, it takes free room, or the place of an
 * empty placeholder.
 */
async function insertBlock(input: Placed, block: Block, call: ToolCall): Promise<string> {
  const { slideIndex } = input;
  const slide = await readSlide(slideIndex);
  const inBox = ({ xPx: x, yPx: y, wPx: w, hPx: h }: PlacementBox) =>
    api.planBlock({ slideIndex, block, region: regionOf({ x, y, w, h }, slide) });
  const given = givenBox(slide, input);
  const ops = given
    ? inBox(given)
    : api.planBlock({ slideIndex, block }).catch(() => inBox(freeBox(slide, BLOCK_ROOM)));
  return applyOps(await ops, call);
}

function paragraphsOf(text: string, { fontSizePt, color, bold, align }: z.infer<typeof lettering> = {}) {
  return text.split("\n").map((line) => compact({ runs: [compact({ text: line, fontSizePt, color, bold })], align }));
}

const text = defineTool({
  name: "add_text",
  label: t.addText,
  description: "Adds a text box. A line is a paragraph.",
  input: placed.extend({ text: z.string().min(1), ...lettering.shape }),
  isOffered: withoutScope,
  run: (input, call) => insert(input, "textbox", { paragraphs: paragraphsOf(input.text, input) }, call),
});

const shape = defineTool({
  name: "add_shape",
  label: t.addShape,
  description: "Adds a shape, with or without text. Without a fill, it has the looks of the deck's own.",
  input: placed.extend({
    shape: z.string().describe("A preset such as rect, roundRect, ellipse, rightArrow or chevron"),
    fill: color,
    text: z.string().optional(),
    ...lettering.shape,
  }),
  isOffered: withoutScope,
  run(input, call) {
    // The lines of a card are aligned as on the deck's own cards.
    const isCard = input.text?.includes("\n");
    const paragraphs = input.text
      ? paragraphsOf(input.text, isCard ? input : { align: "center", ...input })
      : undefined;
    return insert(input, input.shape, { fill: input.fill, paragraphs }, call);
  },
});

const table = defineTool({
  name: "add_table",
  label: t.addTable,
  description: "Adds a table. The first row is its header.",
  input: placed.extend({ rows: z.array(z.array(z.string()).min(1).max(30)).min(1).max(100) }),
  isOffered: withoutScope,
  run(input, call) {
    const cols = Math.max(...input.rows.map((row) => row.length));
    const whole = input.rows.map((row) => Array.from({ length: cols }, (_, col) => row[col] ?? ""));
    const [headers = [], ...rows] = whole;
    return insertBlock(input, { table: { headers, rows } }, call);
  },
});

const chart = defineTool({
  name: "add_chart",
  label: t.addChart,
  description: "Adds a chart. Each series has one value for each category.",
  input: placed.extend({
    kind: z.enum(["bar", "barStacked", "line", "area", "pie", "doughnut", "scatter", "radar", "comboBarLine"]),
    title: z.string().optional(),
    categories: z.array(z.string()).min(1),
    series: z.array(z.object({ name: z.string(), values: z.array(z.number()) })).min(1),
  }),
  isOffered: withoutScope,
  run({ kind: chartKind, title: caption, categories, series, ...input }, call) {
    return insertBlock(input, { chart: compact({ chartKind, caption, categories, series }) }, call);
  },
});

/** The share of a picture that is too little to be cropped. */
const MIN_CROP = 0.005;

/** The box of a whole picture in the middle of the box given. It lies within that, or covers it. */
function wholeIn(box: PlacementBox, size: { width: number; height: number }, covers: boolean): PlacementBox {
  const scales = [box.wPx / size.width, box.hPx / size.height];
  const scale = covers ? Math.max(...scales) : Math.min(...scales);
  const [wPx, hPx] = [size.width * scale, size.height * scale];
  return { xPx: box.xPx + (box.wPx - wPx) / 2, yPx: box.yPx + (box.hPx - hPx) / 2, wPx, hPx };
}

const picture = defineTool({
  name: "add_picture",
  label: t.addPicture,
  description:
    "Adds an attached picture, or one from a public https address. It is cropped to fill the box that you give.",
  input: placed.extend({ attachment: z.int().min(1).optional().describe("Its number"), url: z.string().optional() }),
  isOffered: withoutScope,
  async run({ attachment, url, ...input }, call) {
    if (url) await allowWebPictures([url], call);
    const box = await boxOf(input);
    const before = await readSlide(input.slideIndex);
    const where = { slideIndex: input.slideIndex, ...FIT_WIDTH };
    const copied = input.wPx === undefined ? undefined : copiedPictureAt(before, box);
    const replaced = (slide: RenderSlide | null) => (copied && slide ? { slide, sourceId: copied } : null);
    const add = async () => {
      if (url) {
        const added = copied
          ? replaced(await api.replacePictureUrl({ slideIndex: input.slideIndex, sourceId: copied, url }))
          : await api.insertImageUrl({ ...where, ...box, url });
        if (!added) throw new Error("No picture could be fetched from that address.");
        return added;
      }
      if (!attachment) throw new Error("Give attachment or url.");
      const file = attachmentAt(call, attachment);
      const source = { base64: (await readPicture(file)).base64, ext: file.ext };
      const size = await naturalSize(source);
      const hasBox = input.wPx !== undefined;
      const whole = size ? wholeIn(box, size, hasBox) : box;
      const answer = copied
        ? await api.replacePictureBytes({ slideIndex: input.slideIndex, sourceId: copied, ...source })
        : await api.addImageBytes({ ...where, ...whole, ...source });
      const added = answer && "nodes" in answer ? replaced(answer) : answer;
      const [l, t] = [(box.xPx - whole.xPx) / whole.wPx, (box.yPx - whole.yPx) / whole.hPx];
      if (!hasBox || Math.max(l, t) < MIN_CROP || !added || "error" in added) return added;
      const boxPx = { x: box.xPx, y: box.yPx, w: box.wPx, h: box.hPx };
      const crop = { sourceId: added.sourceId, srcRect: { l, t, r: l, b: t }, boxPx };
      const slide = await api.editPictureSrcRect({ ...where, ...crop });
      return slide && { ...added, slide };
    };
    const { sourceId } = await edit(call, () => editSlide(add, input.slideIndex));
    return `${copied ? "Replaced the copied picture" : "Created"} ${sourceId}.\n${await auditChange(call, before, await readSlide(input.slideIndex))}`;
  },
});

export const ADDING_TOOLS = [text, shape, table, chart, picture];
