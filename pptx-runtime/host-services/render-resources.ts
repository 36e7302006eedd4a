import { getOrCreate, turnTaker } from "../../shared/index.ts";
import { createBlankPptx, type EmbeddedFontFace, type OpenedPptx } from "../file/index.ts";
import type { MediaResolver, TextMetrics, TextRunStyle } from "../render/index.ts";
import { sharedRegistry } from "./fonts/font-registry.ts";
import { HarfBuzzShaper } from "./fonts/harfbuzz-shaper.ts";
import {
  type FontRegistryStats,
  fontRegistryStats,
  getPrivateFontData,
  listPrivateFontFaces,
  type PrivateFaceInfo,
  releaseDocumentPrivateFontFaces,
  releasePrivateFontFaces,
} from "./fonts/private-faces.ts";
import { createSystemFontMetrics, primaryFamily } from "./fonts/system-font-metrics.ts";
import { createMediaResolver } from "./media/media-resolver.ts";

/**
 * The metrics by the list of embedded fonts. All versions of a document share this list, and so the metrics as well.
 */
type MetricsByFontList = WeakMap<readonly EmbeddedFontFace[], TextMetrics>;

const NO_FONTS: readonly EmbeddedFontFace[] = [];

/**
 * The host's services for rendering: real fonts to measure with, and a document's pictures. There is one instance for
 * each process.
 */
export class NodeSlidesRenderResources {
  readonly #shaper = new HarfBuzzShaper();
  readonly #metricsByOwner = new Map<string | undefined, MetricsByFontList>();

  /** Waits for the font engine, for up to three seconds. Text that is measured before is only estimated. */
  ready(): Promise<void> {
    return this.#shaper.ready();
  }

  /**
   * The metrics for a document. With an id, the private faces that the text needs are kept for that document until it
   * releases them.
   */
  metrics({ embeddedFonts }: OpenedPptx, documentId?: string): TextMetrics {
    const fonts = embeddedFonts.length > 0 ? embeddedFonts : NO_FONTS;
    const byFontList = getOrCreate(this.#metricsByOwner, documentId, () => new WeakMap());
    return getOrCreate(byFontList, fonts, () => createSystemFontMetrics(fonts, this.#shaper, documentId));
  }

  /** Reads fonts before `metrics` needs them, since a Chinese font has about 20 MB. */
  async readFonts(styles: Iterable<TextRunStyle>): Promise<void> {
    const takeTurns = turnTaker();
    for (const style of styles) {
      sharedRegistry.resolve({ ...style, fontFamily: primaryFamily(style.fontFamily) });
      await takeTurns();
    }
  }

  media(opened: OpenedPptx, slidePath?: string): MediaResolver {
    return createMediaResolver(opened, slidePath);
  }

  listPrivateFontFaces(): PrivateFaceInfo[] {
    return listPrivateFontFaces();
  }

  installedFontFamilies(): string[] {
    return sharedRegistry.families();
  }

  getPrivateFontData(id: string): Uint8Array | undefined {
    return getPrivateFontData(id);
  }

  fontRegistryStats(): FontRegistryStats {
    return fontRegistryStats();
  }

  releaseDocumentFonts(documentId: string, lastDocument: boolean): void {
    this.#metricsByOwner.delete(documentId);
    releaseDocumentPrivateFontFaces(documentId);
    if (lastDocument) releasePrivateFontFaces();
  }

  createBlankPptx(slideCount?: number): Promise<Uint8Array> {
    return createBlankPptx(slideCount);
  }
}
