import {
  contentTypesXml,
  type NewRelationship,
  relationshipsXml,
  relationshipType,
  relativeTarget,
  relsPathFor,
} from "../../../ooxml/portable.ts";
import { getOrCreate } from "../../../shared/index.ts";

export interface BookPart {
  readonly path: string;
  readonly content: string | Uint8Array;
}

export const officeType = (name: string) => `application/vnd.openxmlformats-officedocument.${name}+xml`;

/** The parts of a new package, and the relationships between them. */
export class PackageParts {
  readonly #parts = new Map<string, string | Uint8Array>();
  readonly #types: [path: string, type: string][] = [];
  readonly #links = new Map<string, NewRelationship[]>();
  readonly #numbers = new Map<string, number>();

  /** The next path of a kind: "xl/media/image#.png" becomes "xl/media/image1.png", whatever the extension was before. */
  next(pattern: string): string {
    const [stem = ""] = pattern.split("#");
    const number = (this.#numbers.get(stem) ?? 0) + 1;
    this.#numbers.set(stem, number);
    return pattern.replace("#", String(number));
  }

  add(path: string, type: string, content: string | Uint8Array): string {
    this.#parts.set(path, content);
    this.#types.push([path, type]);
    return path;
  }

  /** Returns the relationship's id. A kind is a standard one, or a full type. */
  link(from: string, kind: string, target: string, external = false): string {
    const links = getOrCreate(this.#links, from, () => []);
    const type = kind.includes("/") ? kind : relationshipType(kind);
    return `rId${links.push({ type, target: external ? target : relativeTarget(from, target), external })}`;
  }

  all(): BookPart[] {
    return [
      { path: "[Content_Types].xml", content: contentTypesXml(this.#types) },
      ...Array.from(this.#links, ([from, links]) => ({ path: relsPathFor(from), content: relationshipsXml(links) })),
      ...Array.from(this.#parts, ([path, content]) => ({ path, content })),
    ];
  }
}
