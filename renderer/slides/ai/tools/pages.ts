/** Whole slides: designed by the model itself, or by the service from a brief. */
import { z } from "zod";
import { collectSlideLayoutIssues } from "../../../../pptx-runtime/analysis/index.ts";
import type { SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { api, editDeck, editor, goToSlide, RENDER_FIT_WIDTH_PX } from "../../editor/index.ts";
import { useAi } from "../store.ts";
import { t } from "./labels.ts";
import { defineTool, edit, jsonText, slideIndex, type ToolCall, unlessStopped, withoutScope } from "./tool.ts";

/** The mode is never left out: the default would replace every slide of the deck. */
const landing = z.object({
  mode: z.enum(["insert_at", "replace_at"]).describe("insert_at adds a slide; replace_at takes the place of one"),
  slideIndex: slideIndex.describe("The 0-based index that the slide will have; the number of slides appends"),
});

async function land(page: SlidesResult<"localGeneratePage">, place: z.infer<typeof landing>, call: ToolCall) {
  const { marker, error = "The page could not be generated.", imageFailures = [], warnings = [] } = page;
  if (!marker) throw new Error(error);
  const { mode, slideIndex } = place;
  const { slides } = await edit(call, () =>
    editDeck(() => api.landGeneratedPages([marker], RENDER_FIT_WIDTH_PX, mode, slideIndex, "Generated page")),
  );
  if (!editor.getState().editing) goToSlide(slideIndex);
  const { style } = useAi.getState();
  if (style) {
    // A deck without a file has no place for it, which is no failure of the page.
    const kept = { topic: style.topic, styleSkill: style.styleSkill, createdAt: new Date().toISOString() };
    api.saveStyleSidecar(kept).catch(() => {});
  }
  const landed = slides[slideIndex];
  const issues = landed ? collectSlideLayoutIssues(landed).issues.filter(({ minor }) => !minor) : [];
  return [
    `The slide is at slideIndex ${slideIndex}; the deck has ${slides.length} slides.`,
    ...imageFailures.map((url) => `This picture could not be fetched and was left out: ${url}`),
    ...warnings.map((warning) => `Left out of the slide: ${warning}`),
    ...(issues.length > 0 ? ["Layout issues (read_slide gives the ids to fix them with):"] : []),
    ...issues.map(({ text }) => `- ${text}`),
  ].join("\n");
}

const local = defineTool({
  name: "generate_page",
  label: t.generatePage,
  description: `Builds one slide from your design. Here alone the canvas is 1280×720, whatever the deck's page: the whole design is scaled to that, its type sizes too. spec is JSON text:
{"background"?: color, "elements": [at most 48, later ones on top, each with x, y, w, h and one of
 {"type": "text", "paragraphs", "valign"?: "top"|"middle"|"bottom"},
 {"type": "shape", "shape": rect|roundRect|ellipse|triangle|rightArrow|leftArrow|upArrow|downArrow|chevron|diamond|parallelogram|trapezoid|hexagon|pentagon|pie|donut|star5|heart|cloud|line|lineArrow, "fill"?: color, "stroke"?: {"color", "widthPt"}, "paragraphs"?, "valign"?},
 {"type": "image", "url": "https://…"}]}
paragraphs: [{"runs": [{"text", "sizePt"?, "bold"?, "italic"?, "color"?, "font"?, "eaFont"?}], "align"?, "bullet"?: true, "lineSpacingPct"?, "spaceBeforePt"?, "spaceAfterPt"?}]. Colours are "#RRGGBB". Text has no insets.`,
  input: landing.extend({ spec: jsonText }),
  isOffered: withoutScope,
  run: async ({ spec, ...place }, call) =>
    land(await unlessStopped(call, api.localGeneratePage({ specJson: spec })), place, call),
});

const cloud = defineTool({
  name: "generate_page_from_brief",
  label: t.generatePage,
  description: "Has a design service make one slide from a brief that holds all its content. Takes minutes.",
  input: landing.extend({ brief: z.string().min(1), title: z.string().optional() }),
  isOffered: (context) => withoutScope(context) && context.cloud.pages,
  async run({ brief, title, ...place }, call) {
    const styleSkill = useAi.getState().style?.styleSkill;
    return land(await unlessStopped(call, api.cloudGeneratePage({ brief, title, styleSkill })), place, call);
  },
});

export const PAGE_TOOLS = [local, cloud];
