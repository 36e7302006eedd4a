/**
 * Adds a layout of another deck to a master of this one. Its arrangement is kept, and the master determines its looks.
 */
import {
  attrOfFirst,
  findElements,
  findStartTag,
  ownChildXml,
  removeChildren,
  replaceElements,
  rewriteElement,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { type PlaceholderMap, parsePlaceholderMap } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { patchElementXfrm } from "../../patch/index.ts";
import { cSldName } from "../../slides/index.ts";
import { addLayout } from "../layouts/new-layout.ts";
import { hasOwnPlace, inheritedPlace } from "../layouts/placed.ts";
import { layoutPartXml } from "../new-parts.ts";
import { relatedParts } from "../part-relations.ts";
import { type LayoutChain, partText } from "./bundle.ts";

/** The elements and attributes that were chosen for the other deck's background: colours, fonts and pictures. */
const LOOKS = [
  "a:solidFill",
  "a:gradFill",
  "a:latin",
  "a:ea",
  "a:cs",
  "a:sym",
  "a:ln",
  "a:effectLst",
  "a:buClr",
  "a:buBlip",
];

/** Adds the layout and returns its path, which is the same for later calls. Undefined if it can't be added. */
export function adoptLayout(archive: PackageArchive, chain: LayoutChain, masterPath: string): string | undefined {
  const source = partText(chain, chain.layoutPath);
  if (!source) return undefined;
  const ofMaster = parsePlaceholderMap(partText(chain, chain.masterPath));
  const shapes = findElements(source, "p:sp")
    .map((span) => sliceSpan(source, span))
    .filter((shape) => findStartTag(shape, "p:ph"))
    .map((shape) => arrangementOf(shape, ofMaster));
  const siblings = relatedParts(archive, masterPath, "slideLayout");
  const name = cSldName(source)?.replace(/^\d+_/, "") || "Layout";
  const type = attrOfFirst(source, "p:sldLayout", "type");
  // The name always gets a number. Without one, it could be taken for one of this deck's own layouts.
  for (let number = 1; ; number++) {
    const ownName = `${number}_${name}`;
    const xml = layoutPartXml(ownName, shapes.join(""), { matchingName: name, type, preserve: 1 });
    const namesake = siblings.find(({ path }) => archive.derive(path, cSldName) === ownName);
    if (!namesake) return addLayout(archive, xml, masterPath);
    if (archive.readText(namesake.path) === xml) return namesake.path;
  }
}

function arrangementOf(shape: string, ofMaster: PlaceholderMap): string {
  const transform = hasOwnPlace(shape) ? undefined : inheritedPlace(shape, undefined, ofMaster);
  const placed = transform ? patchElementXfrm({ type: "shape", transform }, shape) : shape;
  const plain = rewriteElement(removeChildren(placed, ["p:style", "p:extLst"]), "p:spPr", (properties) =>
    xmlTag("p:spPr", {}, ownChildXml(properties, ["a:xfrm"]) ?? ""),
  );
  return [...LOOKS, "a:extLst"].reduce((xml, name) => replaceElements(xml, name, () => ""), plain);
}
