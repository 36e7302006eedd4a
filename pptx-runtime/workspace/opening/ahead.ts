/** Parses a file ahead of time, for a page that is about to open it but is still busy. */
import { ended, errorCode, turnTaker } from "../../../shared/index.ts";
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import { buildRenderSlide, HeuristicMetrics, type TextMetrics, type TextRunStyle } from "../../render/index.ts";
import type { Workspace } from "../session/workspace.ts";

/** How long a parsed file is kept. A page that hasn't asked for it by then never will. */
const KEPT_MS = 60_000;
const FIT_WIDTH_PX = 960;
/** How many slides are searched for fonts. Further slides seldom use others. */
const SLIDES_LOOKED_AT = 8;

export interface ParsedAhead {
  readonly bytes: Uint8Array;
  readonly opened: OpenedPptx;
}

/** The errors of reading a file that are the same at every attempt. */
const LASTING = ["SOURCE_ENCRYPTED", "SOURCE_LEGACY_FORMAT", "SOURCE_TOO_LARGE"];

function unlessLasting(error: unknown): undefined {
  if (LASTING.includes(errorCode(error) ?? "")) throw error;
}

/** Parses a file, and throws if it can never be opened. Any other problem is reported when the file is opened. */
export async function prepareOpen({ settings, documents, ahead }: Workspace, path: string): Promise<void> {
  const identity = await settings.source.identify(path).catch(() => undefined);
  if (!identity || documents.has(identity.key)) return;
  const parse = async () => {
    const source = await settings.source.readVerified(path, identity).catch(unlessLasting);
    if (!source) return undefined;
    await settings.renderResources?.ready();
    return { bytes: source.bytes, opened: await openPptx(source.bytes) };
  };
  const parsing = ahead.get(identity.key) ?? parse();
  if (!ahead.has(identity.key)) {
    ahead.set(identity.key, parsing);
    const forget = () => ahead.get(identity.key) === parsing && ahead.delete(identity.key);
    setTimeout(forget, KEPT_MS).unref();
    const isAwaited = () => ahead.get(identity.key) === parsing;
    void ended(parsing.then((parsed) => parsed && readFirstFonts(settings, parsed.opened, isAwaited)));
  }
  await parsing;
}

/**
 * Loads the fonts of the first slides. Reading a font takes longer than drawing a slide, so these slides are first
 * drawn with estimates to learn which fonts they need.
 */
async function readFirstFonts(
  { renderResources }: Workspace["settings"],
  { deck }: OpenedPptx,
  isAwaited: () => boolean,
): Promise<void> {
  if (!renderResources?.readFonts) return;
  const takeTurns = turnTaker();
  const estimates = new HeuristicMetrics();
  for (const [index, slide] of deck.slides.slice(0, SLIDES_LOOKED_AT).entries()) {
    await takeTurns();
    if (!isAwaited()) return;
    const styles = new Map<string, TextRunStyle>();
    const metrics: TextMetrics = {
      metrics: (style) => estimates.metrics(style),
      measure(text, style) {
        styles.set([style.fontFamily, style.bold, style.italic, style.substScript].join("|"), style);
        return estimates.measure(text, style);
      },
    };
    buildRenderSlide(slide, deck.size, { fitWidthPx: FIT_WIDTH_PX, slideNo: index + 1, metrics });
    await renderResources.readFonts(styles.values());
  }
}

/** Takes the result of parsing exactly these bytes. It is given out only once, since the document changes it. */
export async function takeParsed(
  { ahead }: Workspace,
  identityKey: string,
  bytes: Uint8Array,
): Promise<OpenedPptx | undefined> {
  const parsing = ahead.get(identityKey);
  ahead.delete(identityKey);
  const parsed = await parsing?.catch(() => undefined);
  return parsed && Buffer.compare(parsed.bytes, bytes) === 0 ? parsed.opened : undefined;
}
