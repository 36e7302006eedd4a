import { randomUUID } from "node:crypto";
import {
  chunksOf,
  nextPartNumber,
  PackageError,
  PartMap,
  PartStore,
  readZip,
  resolveTarget,
  sha256InTurns,
  type XmlElement,
} from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import { PRESENTATION_PATH } from "./part-paths.ts";

/** The size in EMU. */
export interface SlideSize {
  cx: number;
  cy: number;
}

interface SlideChain {
  layoutPath?: string;
  masterPath?: string;
  themePath?: string;
}

const SLIDE_PART_RE = /^ppt\/slides\/slide(\d+)\.xml$/;
const DEFAULT_SLIDE_SIZE: SlideSize = { cx: 9144000, cy: 6858000 };

/**
 * The parts of a presentation in memory. Copies of an archive share the byte arrays, so parts are only changed by
 * storing a new array.
 */
export class PackageArchive extends PartStore {
  /**
   * The highest number that a slide has had since the file was opened. Slides are identified by their numbers, so a new
   * one must not get that of a deleted one.
   */
  #lastSlideNumber = 0;

  /** The current paths of slides that were pasted after a cut, or from another deck, by their old ones. */
  movedSlides: ReadonlyMap<string, string> = new Map();

  constructor(
    entries: PartMap,
    /** SHA-256 of the file that the archive was opened from. */
    readonly originalHash: string,
    /**
     * The id of the opened deck, which all its versions have. Another deck has a different one, even if it was opened
     * from the same file.
     */
    readonly openingId: string = randomUUID(),
  ) {
    super(entries);
  }

  static async open(bytes: Uint8Array): Promise<PackageArchive> {
    return new PackageArchive(new PartMap(await readZip(bytes)), await sha256InTurns(chunksOf(bytes)));
  }

  clone(): PackageArchive {
    const copy = new PackageArchive(this.entries.clone(), this.originalHash, this.openingId);
    copy.#lastSlideNumber = this.#lastSlideNumber;
    copy.movedSlides = this.movedSlides;
    return copy;
  }

  takeSlideNumber(): number {
    this.#lastSlideNumber = Math.max(this.#lastSlideNumber + 1, nextPartNumber(this, SLIDE_PART_RE));
    return this.#lastSlideNumber;
  }

  /**
   * Prevents that the numbers of deleted slides are used again. Called before slides are deleted, with the version
   * itself or the one that it replaces.
   */
  keepSlideNumbersOf(earlier: PackageArchive): void {
    const highest = Math.max(earlier.#lastSlideNumber, nextPartNumber(earlier, SLIDE_PART_RE) - 1);
    this.#lastSlideNumber = Math.max(this.#lastSlideNumber, highest);
  }

  readPresentation(): { size: SlideSize; slidePaths: string[] } {
    const top = this.readXml(PRESENTATION_PATH);
    if (!top) throw new PackageError("PPTX_NOT_A_PRESENTATION", "pptx: missing ppt/presentation.xml");
    const root = presentationChild(top, "presentation");
    if (!root) throw new PackageError("PPTX_NOT_A_PRESENTATION", "pptx: malformed presentation.xml");

    const size = presentationChild(root, "sldSz");
    const rels = this.readRels(PRESENTATION_PATH);
    const slidePaths = (presentationChild(root, "sldIdLst")?.all("p:sldId") ?? []).flatMap((slide) => {
      const id = slide.attr("r:id") ?? slide.attr("id");
      const rel = id ? rels.get(id) : undefined;
      return rel ? [resolveTarget(PRESENTATION_PATH, rel.target)] : [];
    });
    const side = (name: keyof SlideSize) => Math.max(0, size?.int(name) ?? 0) || DEFAULT_SLIDE_SIZE[name];
    return { size: { cx: side("cx"), cy: side("cy") }, slidePaths };
  }

  resolveSlideChain(slidePath: string): SlideChain {
    const layoutPath = this.relatedPath(slidePath, "/slideLayout");
    const masterPath = layoutPath && this.relatedPath(layoutPath, "/slideMaster");
    const themePath = masterPath && this.relatedPath(masterPath, "/theme");
    return compact({ layoutPath, masterPath, themePath });
  }
}

function presentationChild(parent: XmlElement, localName: string): XmlElement | undefined {
  return parent.child(`p:${localName}`) ?? parent.child(localName);
}
