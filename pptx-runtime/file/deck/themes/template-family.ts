/** Adds a master with its own theme and layouts to a deck. No slide uses it yet. */

import {
  addContentTypeOverride,
  appendRel,
  CONTENT_TYPES_PATH,
  freePath,
  lowestFreeRelId,
  relationshipsXml,
  relsPathFor,
  removeAttr,
  rewriteElement,
  setAttr,
  writeRels,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { OpenedPptx, SlideModel } from "../../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH, THEME_PART_RE } from "../../package/index.ts";
import { addElement, type NewElementSpec } from "../../patch/index.ts";
import { writeLayout } from "../layouts/new-layout.ts";
import { listMaster, nextMasterId } from "../master-list.ts";
import { layoutPartXml, MASTER_CONTENT_TYPE, masterPartXml } from "../new-parts.ts";
import { relationTo } from "../part-relations.ts";
import { type TemplateFamilySpec, type TemplateSlotSpec, validateTemplateFamily } from "./template-spec.ts";
import { copyTheme } from "./theme-parts.ts";

export interface TemplateFamily {
  masterPath: string;
  themePath: string;
  name: string;
  layouts: TemplateLayout[];
}

export interface TemplateLayout {
  path: string;
  name: string;
  slots: Pick<TemplateSlotSpec, "name" | "type" | "idx">[];
  /** The id of the master's relationship to this layout. */
  relationshipId: string;
}

const REQUIRED_PARTS = [CONTENT_TYPES_PATH, PRESENTATION_PATH, relsPathFor(PRESENTATION_PATH)];

/** Creates the master. All errors are thrown before anything is written. */
export function createTemplateFamily({ deck, archive }: OpenedPptx, family: TemplateFamilySpec): TemplateFamily {
  validateTemplateFamily(family);
  const [sourceTheme] = archive.pathsMatching(THEME_PART_RE);
  if (!sourceTheme || deck.slides.length === 0 || !REQUIRED_PARTS.every((path) => archive.has(path))) {
    throw new Error("A native template family requires a valid bound deck with a theme and seed page");
  }
  const masterId = nextMasterId(archive, family.layouts.length);
  if (masterId === undefined) throw new Error("Native master/layout identifiers exhausted");
  const masterShapes = shapesXml(family.elements);
  // The layouts have no `type`. The default means a custom layout, and "custom" isn't a valid value.
  const drafts = family.layouts.map((spec) => ({
    spec,
    xml: layoutPartXml(spec.name, shapesXml(spec.elements, spec.slots), { preserve: 1 }),
  }));

  const masterPath = freePath(archive, "ppt/slideMasters/slideMaster1.xml");
  const themePath = copyTheme(archive, sourceTheme, family.theme);
  const layouts = drafts.map(({ spec, xml }, index) => ({
    path: writeLayout(archive, xml, masterPath),
    name: spec.name,
    slots: spec.slots.map(({ name, type, idx }) => ({ name, type, idx })),
    relationshipId: `rId${index + 2}`,
  }));
  const created = { masterPath, themePath, name: family.name, layouts };
  writeMaster(archive, created, masterId, masterShapes);
  return created;
}

/** Builds the XML of shapes with the help of a temporary slide, which assigns their ids. */
function shapesXml(elements: readonly NewElementSpec[] = [], slots: readonly TemplateSlotSpec[] = []): string {
  const scratch: SlideModel = { path: "", originalXml: "", bodyPrefix: "", bodySuffix: "", elements: [] };
  const build = (spec: NewElementSpec) => addElement(scratch, spec).anchor.originalXml;
  const slotXml = (slot: TemplateSlotSpec) =>
    asPlaceholder(build(compact({ kind: "textbox", offset: slot.offset, paragraphs: slot.paragraphs })), slot);
  return [...elements.map(build), ...slots.map(slotXml)].join("");
}

function asPlaceholder(textBox: string, { name, type, idx }: TemplateSlotSpec): string {
  const named = rewriteElement(textBox, "p:cNvPr", (cNvPr) => setAttr(cNvPr, "name", name));
  const shape = rewriteElement(named, "p:cNvSpPr", (cNvSpPr) => removeAttr(cNvSpPr, "txBox"));
  return rewriteElement(shape, "p:nvPr", () => xmlTag("p:nvPr", {}, xmlTag("p:ph", { type, idx })));
}

function writeMaster(archive: PackageArchive, family: TemplateFamily, masterId: number, shapes: string): void {
  const { masterPath, themePath, name, layouts } = family;
  const entries = layouts.map(({ relationshipId }, index) => ({ id: masterId + 1 + index, rId: relationshipId }));
  const layoutRels = layouts.map(({ path }) => relationTo(masterPath, "slideLayout", path));
  archive.writeText(masterPath, masterPartXml(entries, { shapes, name }));
  writeRels(archive, masterPath, relationshipsXml([relationTo(masterPath, "theme", themePath), ...layoutRels]));
  addContentTypeOverride(archive, masterPath, MASTER_CONTENT_TYPE);
  const id = lowestFreeRelId(archive.readRels(PRESENTATION_PATH));
  const rel = { ...relationTo(PRESENTATION_PATH, "slideMaster", masterPath), id };
  listMaster(archive, masterId, appendRel(archive, PRESENTATION_PATH, rel));
}
