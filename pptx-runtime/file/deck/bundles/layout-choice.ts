/** Chooses the layout of a pasted slide: one of the destination's, or its own, which is then copied with its master. */
import {
  attrOfFirst,
  findElements,
  findStartTag,
  relsPathFor,
  removeAttr,
  replaceElements,
  setAttr,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import { parsePlaceholderMap } from "../../model/index.ts";
import { LAYOUT_PART_RE, MASTER_PART_RE, type PackageArchive, PRESENTATION_PATH } from "../../package/index.ts";
import { cSldName } from "../../slides/index.ts";
import { isAdoptedLayout } from "../layouts/listing.ts";
import { hasOwnPlace, inheritedPlace } from "../layouts/placed.ts";
import { listMaster, nextMasterId } from "../master-list.ts";
import { relate, relatedParts } from "../part-relations.ts";
import { adoptLayout } from "./adopt-layout.ts";
import { partText, type SlideBundle } from "./bundle.ts";
import { writeParts } from "./materialize.ts";

/**
 * Chooses the layout of a pasted slide. Without `keepSourceFormatting`, the slide brings only its arrangement, and that
 * only where the chosen layout lacks a placeholder.
 */
export function layoutForPaste(
  archive: PackageArchive,
  bundle: SlideBundle,
  neighbourPath: string,
  keepSourceFormatting: boolean,
): string | null {
  const imported = keepSourceFormatting ? importSourceLayout(archive, bundle) : null;
  if (imported) return imported;
  const chosen = chooseLayout(archive, bundle, neighbourPath);
  const masterPath = chosen && archive.relatedPath(chosen, "/slideMaster");
  if (!masterPath || !bundle.chain || placesAll(archive, chosen, bundle.slideXml)) return chosen;
  return adoptLayout(archive, bundle.chain, masterPath) ?? chosen;
}

function placesAll(archive: PackageArchive, layoutPath: string, slideXml: string): boolean {
  const readPlaceholders = (path = "") => archive.derive(path, parsePlaceholderMap);
  const layout = readPlaceholders(layoutPath);
  const master = readPlaceholders(archive.relatedPath(layoutPath, "/slideMaster"));
  const shapes = findElements(slideXml, "p:sp").map((shape) => sliceSpan(slideXml, shape));
  const inherited = shapes.filter((shape) => !hasOwnPlace(shape)).map((shape) => inheritedPlace(shape, layout, master));
  const places = inherited.flatMap((place) => (place ? JSON.stringify(place.offset) : []));
  // If the layout doesn't have both texts, they would overlap.
  return places.length === inherited.length && new Set(places).size === places.length;
}

/**
 * Chooses a layout. It is the bundle's own one if the neighbouring slide has the same master. Otherwise it is the first
 * layout of the neighbour's master with the same name, or for the same kind of slide, or else the neighbour's own.
 * Another master would make the slide look different from its neighbour.
 */
export function chooseLayout(archive: PackageArchive, bundle: SlideBundle, neighbourPath?: string): string | null {
  const { layoutName, chain } = bundle;
  const neighbour = neighbourPath ? archive.resolveSlideChain(neighbourPath) : undefined;
  const own = chain && identicalLayout(archive, chain);
  if (own && archive.relatedPath(own, "/slideMaster") === neighbour?.masterPath) return own;
  const all = archive.pathsMatching(LAYOUT_PART_RE);
  const besideNeighbour = all.filter((path) => archive.relatedPath(path, "/slideMaster") === neighbour?.masterPath);
  const candidates = besideNeighbour.length > 0 ? besideNeighbour : all;
  const layouts = candidates.filter((path) => !isAdoptedLayout(archive, path));
  // Names are in the author's language, but types are the same everywhere.
  const type = chain && layoutType(partText(chain, chain.layoutPath) ?? "");
  return (
    (layoutName ? layouts.find((path) => archive.derive(path, cSldName) === layoutName) : undefined) ??
    (type ? layouts.find((path) => archive.derive(path, layoutType) === type) : undefined) ??
    // The neighbour's layout may have come from another deck, and is then only meant for that slide.
    layouts.find((path) => path === neighbour?.layoutPath) ??
    layouts[0] ??
    neighbour?.layoutPath ??
    all[0] ??
    null
  );
}

function layoutType(layoutXml: string): string | undefined {
  return attrOfFirst(layoutXml, "p:sldLayout", "type");
}

/** The path of the bundle's own layout in this package. If it isn't there yet, it is added with its master. */
export function importSourceLayout(archive: PackageArchive, { chain }: Pick<SlideBundle, "chain">): string | null {
  if (!chain) return null;
  const layoutXml = partText(chain, chain.layoutPath);
  const masterXml = partText(chain, chain.masterPath);
  if (!layoutXml || !masterXml) return null;
  const identical = identicalLayout(archive, chain);
  if (identical) return identical;

  const masterId = nextMasterId(archive, findElements(masterXml, "p:sldLayoutId").length);
  if (masterId === undefined || !canReceiveMaster(archive)) return null;
  const written = writeParts(archive, chain);
  const masterPath = written.get(chain.masterPath);
  if (!masterPath) return null;
  registerMaster(archive, masterPath, masterId);
  return written.get(chain.layoutPath) ?? null;
}

/** The path of an identical layout that this package already has. */
function identicalLayout(archive: PackageArchive, chain: NonNullable<SlideBundle["chain"]>): string | undefined {
  const [layoutXml, masterXml] = [partText(chain, chain.layoutPath), partText(chain, chain.masterPath)];
  if (!layoutXml || !masterXml) return undefined;
  const themeXml = chain.themePath && partText(chain, chain.themePath);
  const wanted = withoutLayoutIds(masterXml);
  return archive
    .pathsMatching(MASTER_PART_RE)
    .filter((master) => archive.derive(master, withoutLayoutIds) === wanted)
    .filter((master) => !themeXml || archive.readText(archive.relatedPath(master, "/theme") ?? "") === themeXml)
    .flatMap((master) => relatedParts(archive, master, "slideLayout"))
    .find(({ path }) => archive.readText(path) === layoutXml)?.path;
}

/**
 * A master's XML without the ids of its layouts. An import changes these, and the next one has to recognise the master.
 */
function withoutLayoutIds(masterXml: string): string {
  return replaceElements(masterXml, "p:sldLayoutId", (entry) => removeAttr(entry, "id"));
}

function canReceiveMaster(archive: PackageArchive): boolean {
  const masterList = findStartTag(archive.readText(PRESENTATION_PATH) ?? "", "p:sldMasterIdLst");
  return masterList !== undefined && archive.has(relsPathFor(PRESENTATION_PATH));
}

function registerMaster(archive: PackageArchive, masterPath: string, masterId: number): void {
  const renumbered = replaceElements(archive.readText(masterPath) ?? "", "p:sldLayoutId", (entry, index) =>
    setAttr(entry, "id", masterId + 1 + index),
  );
  archive.writeText(masterPath, renumbered);
  listMaster(archive, masterId, relate(archive, PRESENTATION_PATH, "slideMaster", masterPath));
}
