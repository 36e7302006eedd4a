/** Parsing a file for somebody who will open it in a moment, and is still busy with other things. */
import { ended, turnTaker } from "../../../shared/index.ts";
import { type OpenedPptx, openPptx } from "../../file/index.ts";
import { buildRenderSlide, HeuristicMetrics, type TextMetrics, type TextRunStyle } from "../../render/index.ts";
import type { Workspace } from "../session/workspace.ts";

/** A page that has not asked by then never will. */
const KEPT_MS = 60_000;
const FIT_WIDTH_PX = 960;
/** The others seldom have further fonts. */
const SLIDES_LOOKED_AT = 8;

export interface ParsedAhead {
  readonly bytes: Uint8Array;
  readonly opened: OpenedPptx;
}

/** Fails where the bytes are no presentation. Any other trouble is told to whoever opens the file. */
export async function prepareOpen({ settings, documents, ahead }: Workspace, path: string): Promise<void> {
  const identity = await settings.source.identify(path).catch(() => undefined);
  if (!identity || documents.has(identity.key)) return;
  const parse = async () => {
    const source = await settings.source.readVerified(path, identity).catch(() => undefined);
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

/** To read a font takes longer than to draw a slide. These are drawn with estimates, to learn which fonts they ask for. */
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

/** What these very bytes were parsed to. It is given out once, since a document changes what it is made of. */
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
