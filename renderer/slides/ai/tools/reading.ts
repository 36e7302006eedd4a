import { z } from "zod";
import {
  directionNote,
  formatNativeDeckOutline,
  formatSlideDump,
  formatSubPoints,
  formatWordsSetOff,
  joinPresent,
  truncateOutline,
} from "../../../../pptx-runtime/analysis/index.ts";
import type { RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { underRunTimeIds } from "../../../../pptx-runtime/layout-script/index.ts";
import { compact } from "../../../../shared/index.ts";
import { slideToCanvas } from "../../drawing/index.ts";
import { allNodes, api, attachments, editor, groupIdOf, isShape, writtenText } from "../../editor/index.ts";
import { t } from "./labels.ts";
import { noteRead } from "./read-texts.ts";
import { attachmentAt, defineTool, readSlide, slideIndex } from "./tool.ts";

const MAX_ANSWER_CHARS = 24_000;

const outline = defineTool({
  name: "get_deck_outline",
  label: t.outline,
  description: 'The slides at a glance. detail "elements" lists the elements of each.',
  input: z.object({
    detail: z.enum(["compact", "elements"]).default("compact"),
    slides: z.array(slideIndex).optional(),
  }),
  async run(options) {
    const read = (await api.getRenderSlides()) ?? [];
    read.forEach(noteRead);
    const slides = read.map(underRunTimeIds);
    const { revision, size } = editor.getState();
    const text = formatNativeDeckOutline({ revision, sizeEmu: size, slides }, options);
    // The last line recommends a tool that only the conversation's agents have.
    const listed = truncateOutline(text.slice(0, text.lastIndexOf("\n")), MAX_ANSWER_CHARS);
    return joinPresent("\n", [listed, directionNote(slides)]);
  },
});

/** What the plain texts of a slide don't tell: the highlighted words and the levels. */
async function formsOn(slide: RenderSlide, slideIndex: number): Promise<string> {
  const written = allNodes(slide.nodes.filter(({ decoration }) => !decoration)).filter(
    (node) => isShape(node) && writtenText(node) !== "",
  );
  const addresses = written.map(({ sourceId }) =>
    compact({ slideIndex, sourceId, groupId: groupIdOf(slide, sourceId) }),
  );
  const editable = await api.getEditableTexts(addresses);
  const texts = addresses.map(({ sourceId: id }, at) => ({
    id,
    paragraphs: (editable[at]?.paragraphs ?? []).map(({ runs, format }) => ({
      level: format?.level ?? 0,
      runs: runs.map(({ text, look }) => ({ ...look, text })),
    })),
  }));
  return joinPresent("\n\n", [formatWordsSetOff(texts), formatSubPoints(texts)]);
}

const slide = defineTool({
  name: "read_slide",
  label: t.readSlide,
  description:
    "Every element of a slide with its id, box, colours and full text; what its placeholders are for; its charts' data; its notes.",
  input: z.object({ slideIndex }),
  async run({ slideIndex }) {
    const read = await readSlide(slideIndex);
    noteRead(read);
    const charts = read.nodes
      .filter((node) => node.type === "chart" && !node.decoration)
      .map(
        async ({ sourceId }) => `Chart ${sourceId}: ${JSON.stringify(await api.getChartData(slideIndex, sourceId))}`,
      );
    const notes = await api.getNotes(slideIndex);
    const parts = [
      formatSlideDump(underRunTimeIds(read)),
      await formsOn(read, slideIndex),
      ...(await Promise.all(charts)),
      notes && `Notes:\n${notes}`,
    ];
    return joinPresent("\n\n", parts);
  },
});

const PICTURE = { mime: "image/jpeg", quality: 0.85 };

const look = defineTool({
  name: "see_slide",
  label: t.seeSlide,
  description: "Shows you a slide as a picture.",
  input: z.object({ slideIndex }),
  async run({ slideIndex }) {
    const seen = await readSlide(slideIndex);
    noteRead(seen);
    const canvas = await slideToCanvas(seen, 1);
    const [, base64 = ""] = canvas.toDataURL(PICTURE.mime, PICTURE.quality).split(",");
    return { text: `slideIndex ${slideIndex} as it is shown:`, images: [{ base64, mime: PICTURE.mime }] };
  },
});

const attachment = defineTool({
  name: "read_attachment",
  label: t.readAttachment,
  description: "The text of an attached file, a stretch at a time.",
  input: z.object({ attachment: z.int().min(1).describe("Its number"), offset: z.int().min(0).default(0) }),
  isOffered: ({ files }) => files.length > 0,
  async run({ attachment, offset }, call) {
    const read = await attachments.readAttachment(attachmentAt(call, attachment).path, offset, MAX_ANSWER_CHARS);
    if (!read.ok) throw new Error(read.error);
    return `${read.name}, characters ${read.offset} to ${read.offset + read.text.length} of ${read.totalChars}:\n${read.text}`;
  },
});

export const READING_TOOLS = [outline, slide, look, attachment];
