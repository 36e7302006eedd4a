import { getOrCreate } from "../../shared/index.ts";
import type { XmlElement } from "../xml/index.ts";
import { hasGround, type Look, PLAIN, statedLook } from "./look.ts";

/** The list of a paragraph, as far as it or its style determines that. */
interface ListPlace {
  readonly list?: string;
  readonly level?: number;
  /** The style that refers to the list. */
  readonly style?: string;
}

export class Styles {
  readonly #styles = new Map<string, XmlElement>();
  readonly #looks = new Map<string, Look>();
  readonly #defaults: Look;
  /** The default paragraph style. */
  readonly #usual: string | undefined;

  /** `root` is the `w:styles` element, if the document has styles. */
  constructor(root: XmlElement | undefined) {
    for (const style of root?.all("w:style") ?? []) this.#styles.set(style.attr("w:styleId") ?? "", style);
    this.#defaults = statedLook(root?.at("w:docDefaults", "w:rPrDefault", "w:rPr"));
    this.#usual = root
      ?.all("w:style")
      .find((style) => style.attr("w:type") === "paragraph" && style.flag("w:default"))
      ?.attr("w:styleId");
  }

  paragraphLook(properties: XmlElement | undefined): Look {
    const id = this.#styleOf(properties) ?? "";
    return getOrCreate(this.#looks, `p ${id}`, () => ({ ...this.#defaults, ...this.#lookOf(id) }));
  }

  characterLook(id: string | undefined): Look {
    return id === undefined ? PLAIN : getOrCreate(this.#looks, id, () => this.#lookOf(id));
  }

  /** The list from the paragraph's own properties or its style. */
  listPlace(properties: XmlElement | undefined): ListPlace {
    const own = placeOf(properties);
    if (own?.list !== undefined && own.level !== undefined) return own;
    const styled = this.styledListPlace(this.#styleOf(properties));
    return own?.list === undefined ? { ...styled, ...own } : { ...own, style: this.#styleOf(properties) };
  }

  /** The properties (`w:pPr`) of a paragraph: its own, followed by those of its style and the base styles. */
  paragraphLayers(properties: XmlElement | undefined): XmlElement[] {
    const styled = this.#chain(this.#styleOf(properties)).map((style) => style.child("w:pPr"));
    return [properties, ...styled].filter((layer) => layer !== undefined);
  }

  /** Whether a table's style colours some of its cells. */
  isColoured(id: string | undefined): boolean {
    const isIn = (element: XmlElement): boolean => hasGround(element) || element.children.some(isIn);
    return this.#chain(id).some(isIn);
  }

  styledListPlace(id: string | undefined): ListPlace {
    const place: { -readonly [Name in keyof ListPlace]: ListPlace[Name] } = {};
    for (const style of this.#chain(id)) {
      const { list, level } = placeOf(style.child("w:pPr")) ?? {};
      place.level ??= level;
      if (list === undefined) continue;
      return { ...place, list, style: style.attr("w:styleId") };
    }
    return {};
  }

  #styleOf(properties: XmlElement | undefined): string | undefined {
    return properties?.child("w:pStyle")?.attr("w:val") ?? this.#usual;
  }

  #lookOf(id: string): Look {
    return Object.assign(
      {},
      ...this.#chain(id)
        .toReversed()
        .map((style) => statedLook(style.child("w:rPr"))),
    );
  }

  /** A style and its base styles. */
  #chain(id: string | undefined): XmlElement[] {
    const chain = new Set<XmlElement>();
    for (let style = this.#styles.get(id ?? ""); style && !chain.has(style); ) {
      chain.add(style);
      style = this.#styles.get(style.child("w:basedOn")?.attr("w:val") ?? "");
    }
    return [...chain];
  }
}

function placeOf(properties: XmlElement | undefined): ListPlace | undefined {
  const numbering = properties?.child("w:numPr");
  if (!numbering) return undefined;
  const list = numbering.child("w:numId")?.attr("w:val");
  const level = numbering.child("w:ilvl")?.int("w:val");
  return { ...(list !== undefined && { list }), ...(level !== undefined && { level }) };
}
