import { z } from "zod";
import { compact, isRecord, MIB } from "../../../shared/index.ts";
import { fontsNamedIn, missingFontsNotice, newFonts, normalizeOpFields } from "../../agent-ops/index.ts";
import { planAdditions, planBlock, readPageTemplate, withOpenPlace } from "../../authoring/index.ts";
import { canonicalTxnRequest, type SlidesArgs, type SlidesMethod } from "../../contract/index.ts";
import { underRunTimeIds } from "../../layout-script/index.ts";
import { countedAsSent, GuidedError } from "../../ops/index.ts";
import type { Call, Routes } from "../call.ts";
import { allSlides, inDeckUnits, indexOf, metricsOf, read } from "../document.ts";
import { invalidArgument, unavailable } from "../errors.ts";

/** The size up to which media are sent in a message. Larger ones are sent as an address that the host serves. */
const MAX_INLINE_MEDIA_BYTES = 16 * MIB;

function reading<Method extends SlidesMethod>(method: Method) {
  return (call: Call, ...args: SlidesArgs<Method>) => read(call, method, ...args);
}

/** Passes on errors with guidance for a model. */
function guided<Value>({ method }: Call, work: () => Value): Value {
  try {
    return work();
  } catch (error) {
    throw error instanceof GuidedError ? invalidArgument(method, error.message) : error;
  }
}

function fontNotices(call: Call, families: readonly string[]): string[] {
  const unused = families.length > 0 ? newFonts(families, allSlides(call)) : [];
  const missing = call.workspace.missingFonts(call.accessToken, unused);
  return missing.length > 0 ? [missingFontsNotice(missing)] : [];
}

export const QUERY_ROUTES = {
  getRenderSlides: allSlides,
  getSlideSize(call) {
    const { cx, cy } = metricsOf(call).sizeEmu;
    return { cx, cy };
  },
  async isDirty({ workspace, accessToken }) {
    const status = await workspace.query(accessToken, { kind: "document-status" });
    return status.kind === "document-status" && status.dirty;
  },

  getSections: reading("getSections"),
  getLayouts: reading("getLayouts"),
  getThemeColors: reading("getThemeColors"),
  planBlock(call, { slideIndex, region, block }) {
    const slides = allSlides(call);
    const index = indexOf(call, slideIndex);
    const slide = slides[index];
    if (!slide) throw invalidArgument(call.method, `There is no slide ${slideIndex}`);
    const template = readPageTemplate(call.workspace, call.accessToken, slides, index);
    const page = { slides, template, sizeEmu: metricsOf(call).sizeEmu };
    const { commands } = planBlock(page, slide, slideIndex, compact({ region }), block);
    return canonicalTxnRequest.parse({ ops: commands }).ops;
  },
  planDrawing(call, sent, selected = []) {
    const drawnOn = new Set(sent.map(({ target }) => (isRecord(target) ? target.slide : undefined)));
    // The page's ops name elements by their run-time ids.
    const slides = allSlides(call).map((slide, index) =>
      drawnOn.has(index) || drawnOn.has(slide.slideId) ? underRunTimeIds(slide) : slide,
    );
    const { planned, ownFrom, notices } = guided(call, () => {
      const named = normalizeOpFields(sent.map((op) => ({ ...op, op: String(op.op) })));
      const templateOf = (index: number) => readPageTemplate(call.workspace, call.accessToken, slides, index);
      const deck = { slides, templateOf };
      const { making, ops, shaping, notices } = planAdditions(withOpenPlace(named, deck, selected), deck);
      const planned = [...making, ...inDeckUnits(call, slides, ops), ...shaping];
      return { planned, ownFrom: making.length, notices };
    });
    // These fields are added later to everything that a page sends for a model.
    const request = canonicalTxnRequest.safeParse({
      ops: planned.map(({ themed: _, keepsSteps: __, turnsPages: ___, ...op }) => op),
    });
    if (!request.success) throw invalidArgument(call.method, countedAsSent(z.prettifyError(request.error), ownFrom));
    return { ops: request.data.ops, ownFrom, notices: [...notices, ...fontNotices(call, fontsNamedIn(sent))] };
  },
  getFontNotices: fontNotices,
  getNotes: reading("getNotes"),
  getComments: reading("getComments"),
  hasThreadedComments: reading("hasThreadedComments"),
  getTransition: reading("getTransition"),
  getAnimations: reading("getAnimations"),
  getShapeKeys: reading("getShapeKeys"),
  getHeaderFooter: reading("getHeaderFooter"),
  getLink: reading("getLink"),
  getSlideLinks: reading("getSlideLinks"),
  getRunLinks: reading("getRunLinks"),
  getEditableTexts(call, addresses) {
    const present = addresses.map((address) =>
      address.slideIndex === undefined ? address : { ...address, slideIndex: indexOf(call, address.slideIndex) },
    );
    return call.workspace.readEditableTexts(call.accessToken, present);
  },
  getSearchableTexts: ({ workspace, accessToken }) => workspace.readSearchableTexts(accessToken),
  getChartColorSchemes: reading("getChartColorSchemes"),
  getChartData: reading("getChartData"),

  getMediaData(call, slideIndex, sourceId) {
    const { workspace, platform, accessToken, method, context } = call;
    const media = workspace.readMediaResource(accessToken, indexOf(call, slideIndex), sourceId);
    if (!media) return null;
    const kind = media.mediaKind;
    if (media.kind === "external") return { kind, dataUrl: media.url };
    if (media.bytes.length <= MAX_INLINE_MEDIA_BYTES) {
      return { kind, dataUrl: `data:${media.mime};base64,${Buffer.from(media.bytes).toString("base64")}` };
    }
    if (!context || !platform?.issueMediaResource) {
      throw unavailable(method, "Large media requires the native View-bound media protocol");
    }
    return { kind, dataUrl: platform.issueMediaResource(media, context) };
  },
} satisfies Partial<Routes>;
