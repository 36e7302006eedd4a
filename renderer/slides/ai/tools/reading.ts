import { z } from "zod";
import { formatNativeDeckOutline, formatSlideDump, truncateOutline } from "../../../../pptx-runtime/analysis/index.ts";
import type { RenderNode, RenderSlide } from "../../../../pptx-runtime/contract/index.ts";
import { slideToCanvas } from "../../drawing/index.ts";
import { api, attachments, editor, isShape } from "../../editor/index.ts";
import { t } from "./labels.ts";
import { attachmentAt, defineTool, readSlide, slideIndex } from "./tool.ts";

const MAX_ANSWER_CHARS = 24_000;

/** Leaves a slide's elements only their run-time ids, since scripts and the selection go by these. */
function underRunTimeIds(slide: RenderSlide): RenderSlide {
  const bare = (node: RenderNode): RenderNode => ({
    ...(node.type === "group" ? { ...node, children: node.children.map(bare) } : node),
    durableId: undefined,
    durableAliases: undefined,
  });
  return { ...slide, nodes: slide.nodes.map(bare) };
}

const outline = defineTool({
  name: "get_deck_outline",
  label: t.outline,
  description: 'The slides at a glance. detail "elements" lists the elements of each.',
  input: z.object({
    detail: z.enum(["compact", "elements"]).default("compact"),
    slides: z.array(slideIndex).optional(),
  }),
  async run(options) {
    const slides = ((await api.getRenderSlides()) ?? []).map(underRunTimeIds);
    const { revision, size } = editor.getState();
    const text = formatNativeDeckOutline({ revision, sizeEmu: size, slides }, options);
    // The last line recommends a tool that only the conversation's agents have.
    return truncateOutline(text.slice(0, text.lastIndexOf("\n")), MAX_ANSWER_CHARS);
  },
});

/** Lists the placeholders by what they are for, since an empty text doesn't tell that. */
function placeholdersOf({ nodes }: RenderSlide): string {
  const named = nodes.flatMap((node) =>
    isShape(node) && node.placeholder && !node.decoration ? [`${node.sourceId} (${node.placeholder})`] : [],
  );
  return named.length > 0 ? `Placeholders: ${named.join(", ")}` : "";
}

const slide = defineTool({
  name: "read_slide",
  label: t.readSlide,
  description:
    "Every element of a slide with its id, box, colours and full text; its placeholders; its charts' data; its notes.",
  input: z.object({ slideIndex }),
  async run({ slideIndex }) {
    const read = await readSlide(slideIndex);
    const charts = read.nodes
      .filter((node) => node.type === "chart" && !node.decoration)
      .map(
        async ({ sourceId }) => `Chart ${sourceId}: ${JSON.stringify(await api.getChartData(slideIndex, sourceId))}`,
      );
    const notes = await api.getNotes(slideIndex);
    const parts = [
      formatSlideDump(underRunTimeIds(read)),
      placeholdersOf(read),
      ...(await Promise.all(charts)),
      notes && `Notes:\n${notes}`,
    ];
    return parts.filter(Boolean).join("\n\n");
  },
});

const PICTURE = { mime: "image/jpeg", quality: 0.85 };

const look = defineTool({
  name: "see_slide",
  label: t.seeSlide,
  description: "Shows you a slide as a picture.",
  input: z.object({ slideIndex }),
  async run({ slideIndex }) {
    const canvas = await slideToCanvas(await readSlide(slideIndex), 1);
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
