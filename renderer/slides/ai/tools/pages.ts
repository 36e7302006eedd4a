/**
 * Tools that add whole slides: in the deck's likeness, designed by the model itself, or made by the service from a
 * brief.
 */
import { z } from "zod";
import { fontsNamedIn } from "../../../../pptx-runtime/agent-ops/index.ts";
import { parseGeneratedPageSpec } from "../../../../pptx-runtime/authoring/portable.ts";
import type { RenderSlide, SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { panelFindings, underRunTimeIds } from "../../../../pptx-runtime/layout-script/index.ts";
import { compact } from "../../../../shared/index.ts";
import { seeingSlides } from "../../drawing/index.ts";
import { api, editDeck, FIT_WIDTH, inOneStep, RENDER_FIT_WIDTH_PX } from "../../editor/index.ts";
import { showWork } from "../run/checkpoints.ts";
import { useAi } from "../store.ts";
import { t } from "./labels.ts";
import { defineTool, edit, jsonText, slideIndex, type ToolCall, unlessStopped, withoutScope } from "./tool.ts";
import { allowWebPictures, picturesOfSpec } from "./web-pictures.ts";

/** Shows the new slide, and tells the model its place and its faults. */
async function presentNewSlide(
  { turn }: ToolCall,
  slides: readonly RenderSlide[],
  slideIndex: number,
  notes: readonly string[] = [],
): Promise<string> {
  showWork(turn, slideIndex);
  const landed = slides[slideIndex];
  if (landed)
    turn.foundSlides.set(landed.slideId, { ...landed, nodes: landed.nodes.filter((node) => node.decoration) });
  const issues = landed ? await seeingSlides([landed], (paint) => panelFindings(underRunTimeIds(landed), paint)) : [];
  return [
    `The slide is at slideIndex ${slideIndex}; the deck has ${slides.length} slides.`,
    ...notes,
    ...(issues.length > 0 ? ["Layout issues:"] : []),
    ...issues.map((issue) => `- ${issue}`),
  ].join("\n");
}

/** Gives the new slide the footer, the date and the number that the slide beside it has. */
async function addFooter(slideIndex: number): Promise<void> {
  const { length } = (await api.getRenderSlides()) ?? [];
  const beside = [slideIndex - 1, slideIndex + 1].filter((index) => index >= 0 && index < length);
  const shown = await Promise.all(beside.map((index) => api.getHeaderFooter(index)));
  const footer = shown.find(({ slideNum, footer, date }) => slideNum || footer !== null || date !== null);
  if (footer) await api.setHeaderFooter({ slideIndices: [slideIndex], ...footer });
}

/** Adds a slide and its footer in one step of the history. Returns all slides. */
async function addPage(
  call: ToolCall,
  slideIndex: number,
  add: () => Promise<object>,
): Promise<readonly RenderSlide[]> {
  const work = async () => {
    const answer = await add();
    if ("error" in answer) throw new Error(String(answer.error));
    await addFooter(slideIndex);
    return { slides: (await api.getRenderSlides()) ?? [] };
  };
  const { slides } = await edit(call, () => inOneStep(() => editDeck(work)));
  return slides;
}

const likeTheDeck = defineTool({
  name: "add_slide",
  label: t.addSlide,
  description:
    "Adds a slide in the likeness of its neighbours, with the deck's title, running text, footer, number and logo. A line of text is a paragraph, with the deck's own bullets. Without text, the room below the title is free for what you add next. A page of thanks looks like the deck's cover.",
  input: z.object({
    slideIndex: slideIndex.describe("The 0-based index that the slide will have; the number of slides appends"),
    title: z.string().min(1),
    text: z.string().optional(),
  }),
  isOffered: withoutScope,
  async run({ slideIndex, title, text }, call) {
    const { length } = (await api.getRenderSlides()) ?? [];
    if (length === 0) throw new Error("The presentation has no slide to go by. Make the first with generate_page.");
    const place = Math.min(slideIndex, length);
    const add = async () => {
      const answer = await api.addSlideLike(compact({ slideIndex: place, title, text, ...FIT_WIDTH }));
      // The index is left out, since the editor would go to that slide.
      return answer && "slides" in answer ? { slides: answer.slides } : answer;
    };
    const { slides } = await edit(call, () => editDeck(add));
    return presentNewSlide(call, slides ?? [], place);
  },
});

/** Where a generated slide goes. The mode is required, since the default would replace every slide of the deck. */
const destination = z.object({
  mode: z.enum(["insert_at", "replace_at"]).describe("insert_at adds a slide; replace_at takes the place of one"),
  slideIndex: slideIndex.describe("The 0-based index that the slide will have; the number of slides appends"),
});

async function land(
  page: SlidesResult<"localGeneratePage">,
  place: z.infer<typeof destination>,
  call: ToolCall,
  notices: readonly string[] = [],
) {
  const { marker, error = "The page could not be generated.", imageFailures = [], warnings = [] } = page;
  if (!marker) throw new Error(error);
  const { mode, slideIndex } = place;
  const slides = await addPage(call, slideIndex, () =>
    api.landGeneratedPages([marker], RENDER_FIT_WIDTH_PX, mode, slideIndex, "Generated page"),
  );
  const { style } = useAi.getState();
  if (style) {
    // A deck without a file has no place to store the style. The slide was added nevertheless.
    const kept = { topic: style.topic, styleSkill: style.styleSkill, createdAt: new Date().toISOString() };
    api.saveStyleSidecar(kept).catch(() => {});
  }
  return presentNewSlide(call, slides, slideIndex, [
    ...imageFailures.map((url) => `This picture could not be fetched and was left out: ${url}`),
    ...warnings.map((warning) => `Left out of the slide: ${warning}`),
    ...notices,
  ]);
}

const local = defineTool({
  name: "generate_page",
  label: t.generatePage,
  description: `Builds one slide from your design, for what none of the deck's own slides could hold. It gets the deck's footer and number. Leave background out, and it has the deck's own; take your colours and fonts from what you have read of the deck. Here alone the canvas is 1280×720, whatever the deck's page: the whole design is scaled to that, its type sizes too. spec is JSON text:
{"background"?: color, "elements": [at most 48, later ones on top, each with x, y, w, h and one of
 {"type": "text", "paragraphs", "valign"?: "top"|"middle"|"bottom"},
 {"type": "shape", "shape": rect|roundRect|ellipse|triangle|rightArrow|leftArrow|upArrow|downArrow|chevron|diamond|parallelogram|trapezoid|hexagon|pentagon|pie|donut|star5|heart|cloud|line|lineArrow, "fill"?: color, "stroke"?: {"color", "widthPt"}, "paragraphs"?, "valign"?},
 {"type": "image", "url": "https://…"}]}
paragraphs: [{"runs": [{"text", "sizePt"?, "bold"?, "italic"?, "color"?, "font"?, "eaFont"?}], "align"?, "bullet"?: true, "lineSpacingPct"?, "spaceBeforePt"?, "spaceAfterPt"?}]. Colours are "#RRGGBB". Text has no insets.`,
  input: destination.extend({ spec: jsonText }),
  isOffered: withoutScope,
  async run({ spec, ...place }, call) {
    await allowWebPictures(picturesOfSpec(spec), call);
    const notices = await api.getFontNotices(fontsNamedIn(parseGeneratedPageSpec(spec)));
    return land(await unlessStopped(call, api.localGeneratePage({ specJson: spec })), place, call, notices);
  },
});

const cloud = defineTool({
  name: "generate_page_from_brief",
  label: t.generatePage,
  description: "Has a design service make one slide from a brief that holds all its content. Takes minutes.",
  input: destination.extend({ brief: z.string().min(1), title: z.string().optional() }),
  isOffered: (context) => withoutScope(context) && context.cloud.pages,
  async run({ brief, title, ...place }, call) {
    const styleSkill = useAi.getState().style?.styleSkill;
    return land(await unlessStopped(call, api.cloudGeneratePage({ brief, title, styleSkill })), place, call);
  },
});

export const PAGE_TOOLS = [likeTheDeck, local, cloud];
