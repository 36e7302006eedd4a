/**
 * Builds small valid presentations from a readable description. They are zipped by another library than the tested one.
 */
import { zipSync } from "fflate";
import { COLOR_MAP, LAYOUT_SHAPES, MASTER_SHAPES, NAMESPACES, TEXT_STYLES, themeXml } from "./default-parts.ts";

export interface RelDescription {
  readonly id: string;
  /** The end of a standard type, such as "image" or "chart", or a whole URI. */
  readonly type: string;
  readonly target: string;
  readonly external?: boolean;
}

/** A slide, layout or master. */
interface PageDescription {
  /** The children of the shape tree. */
  readonly shapes?: string | readonly string[];
  /** The `p:bg` element. */
  readonly background?: string;
  /** The attributes of the root element. */
  readonly attributes?: string;
  /** The elements after `p:cSld`: transition, timing and extensions. */
  readonly after?: string;
  /** The XML of the whole part, which replaces all of the above. */
  readonly xml?: string;
  /**
   * Further relationships. "rId1" connects a slide with its layout and a layout with its master. A master has its own
   * from "rId101" on.
   */
  readonly rels?: readonly RelDescription[];
}

export interface SlideDescription extends PageDescription {
  /** The index in `layouts`. */
  readonly layout?: number;
}

export interface LayoutDescription extends PageDescription {
  readonly name?: string;
  /** The index in `masters`. */
  readonly master?: number;
}

export interface MasterDescription extends PageDescription {
  readonly colorMap?: string;
  readonly textStyles?: string;
  /** The XML of the theme part. */
  readonly theme?: string;
}

export interface DeckDescription {
  /** The slides. A text has the shapes of a slide. By default, there is a single empty slide. */
  readonly slides?: readonly (SlideDescription | string)[];
  /** The layouts. By default, there is one with placeholders for a title and for content. */
  readonly layouts?: readonly LayoutDescription[];
  readonly masters?: readonly MasterDescription[];
  readonly size?: { readonly cx: number; readonly cy: number };
  /** The last children of `p:presentation`, and its additional relationships. */
  readonly presentation?: { readonly after?: string; readonly rels?: readonly RelDescription[] };
  /** Additional parts by path, such as media. They replace generated parts, and null removes one. */
  readonly parts?: Readonly<Record<string, string | Uint8Array | null>>;
  /** The content types of additional parts by path. */
  readonly contentTypes?: Readonly<Record<string, string>>;
}

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\r\n';
const OFFICE_TYPE = "application/vnd.openxmlformats-officedocument";
const DEFAULT_TYPES = {
  rels: "application/vnd.openxmlformats-package.relationships+xml",
  xml: "application/xml",
  png: "image/png",
  jpeg: "image/jpeg",
};

export function buildDeck(description: DeckDescription = {}): Uint8Array {
  const { layouts = [{ shapes: LAYOUT_SHAPES }], masters = [{}] } = description;
  const slides = (description.slides ?? [""]).map((slide) => (typeof slide === "string" ? { shapes: slide } : slide));
  const parts: Record<string, string | Uint8Array | null> = { "[Content_Types].xml": "" };
  const types: Record<string, string> = {};
  const add = (folder: string, name: string, type: string, xml: string, rels: readonly RelDescription[] = []) => {
    parts[`${folder}/${name}.xml`] = xml.startsWith("<?xml") ? xml : DECLARATION + xml;
    types[`${folder}/${name}.xml`] = `${OFFICE_TYPE}.${type}+xml`;
    if (rels.length > 0) parts[`${folder}/_rels/${name}.xml.rels`] = relsXml(rels);
  };

  parts["_rels/.rels"] = relsXml([{ id: "rId1", type: "officeDocument", target: "ppt/presentation.xml" }]);
  const masterRels = masters.map((_, i) => numberedRel(`rId${i + 1}`, "slideMaster", i, ""));
  const slideRels = slides.map((_, i) => numberedRel(`rId${masters.length + i + 1}`, "slide", i, ""));
  add("ppt", "presentation", "presentationml.presentation.main", presentationXml(description, masterRels, slideRels), [
    ...masterRels,
    ...slideRels,
    ...(description.presentation?.rels ?? []),
  ]);
  masters.forEach((master, i) => {
    const own = layouts.flatMap((layout, n) => ((layout.master ?? 0) === i ? [n] : []));
    const list = own.map((n) => `<p:sldLayoutId id="${2147483648 + masters.length + n}" r:id="rId${102 + n}"/>`);
    const after = `${master.colorMap ?? COLOR_MAP}<p:sldLayoutIdLst>${list.join("")}</p:sldLayoutIdLst>${master.textStyles ?? TEXT_STYLES}${master.after ?? ""}`;
    const xml = pageXml("p:sldMaster", { shapes: MASTER_SHAPES, ...master, after });
    add("ppt/slideMasters", `slideMaster${i + 1}`, "presentationml.slideMaster", xml, [
      { id: "rId101", type: "theme", target: `../theme/theme${i + 1}.xml` },
      ...own.map((n) => numberedRel(`rId${102 + n}`, "slideLayout", n)),
      ...(master.rels ?? []),
    ]);
    add("ppt/theme", `theme${i + 1}`, "theme", master.theme ?? themeXml());
  });
  layouts.forEach((layout, i) => {
    const xml = pageXml("p:sldLayout", layout, ` name="${layout.name ?? `Layout ${i + 1}`}"`);
    const rels = [numberedRel("rId1", "slideMaster", layout.master ?? 0), ...(layout.rels ?? [])];
    add("ppt/slideLayouts", `slideLayout${i + 1}`, "presentationml.slideLayout", xml, rels);
  });
  slides.forEach((slide: SlideDescription, i) => {
    const rels = [numberedRel("rId1", "slideLayout", slide.layout ?? 0), ...(slide.rels ?? [])];
    add("ppt/slides", `slide${i + 1}`, "presentationml.slide", pageXml("p:sld", slide), rels);
  });
  parts["[Content_Types].xml"] = contentTypesXml({ ...types, ...description.contentTypes });
  return zipParts({ ...parts, ...description.parts });
}

export function zipParts(parts: Readonly<Record<string, string | Uint8Array | null>>): Uint8Array {
  const files: Record<string, Uint8Array> = {};
  for (const [path, content] of Object.entries(parts)) {
    if (content !== null) files[path] = typeof content === "string" ? new TextEncoder().encode(content) : content;
  }
  return zipSync(files, { level: 1, mtime: "2020-01-01" });
}

export function relsXml(rels: readonly RelDescription[]): string {
  const items = rels.map(({ id, type, target, external }) => {
    const uri = type.includes("://")
      ? type
      : `http://schemas.openxmlformats.org/officeDocument/2006/relationships/${type}`;
    return `<Relationship Id="${id}" Type="${uri}" Target="${target}"${external ? ' TargetMode="External"' : ""}/>`;
  });
  return `${DECLARATION}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${items.join("")}</Relationships>`;
}

function numberedRel(id: string, type: string, index: number, up = "../"): RelDescription {
  return { id, type, target: `${up}${type}s/${type}${index + 1}.xml` };
}

function pageXml(root: string, page: PageDescription, cSldAttributes = ""): string {
  const { shapes = "", background = "", attributes, after = "" } = page;
  const tree = `<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${[shapes].flat().join("")}</p:spTree>`;
  const rootAttributes = attributes ? `${NAMESPACES} ${attributes}` : NAMESPACES;
  return (
    page.xml ?? `<${root} ${rootAttributes}><p:cSld${cSldAttributes}>${background}${tree}</p:cSld>${after}</${root}>`
  );
}

function presentationXml(deck: DeckDescription, masters: RelDescription[], slides: RelDescription[]): string {
  const { cx, cy } = deck.size ?? { cx: 12192000, cy: 6858000 };
  const list = (name: string, firstId: number, rels: RelDescription[]) =>
    `<${name}Lst>${rels.map(({ id }, i) => `<${name} id="${firstId + i}" r:id="${id}"/>`).join("")}</${name}Lst>`;
  return (
    `<p:presentation ${NAMESPACES}>${list("p:sldMasterId", 2147483648, masters)}${list("p:sldId", 256, slides)}` +
    `<p:sldSz cx="${cx}" cy="${cy}"/><p:notesSz cx="6858000" cy="9144000"/>${deck.presentation?.after ?? ""}</p:presentation>`
  );
}

function contentTypesXml(overrides: Record<string, string>): string {
  const items = [
    ...Object.entries(DEFAULT_TYPES).map(
      ([extension, type]) => `<Default Extension="${extension}" ContentType="${type}"/>`,
    ),
    ...Object.entries(overrides).map(([path, type]) => `<Override PartName="/${path}" ContentType="${type}"/>`),
  ];
  return `${DECLARATION}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${items.join("")}</Types>`;
}
