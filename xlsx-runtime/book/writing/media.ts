import type { PackageParts } from "./package-parts.ts";

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  jpg: "image/jpeg",
  emf: "image/x-emf",
  wmf: "image/x-wmf",
  svg: "image/svg+xml",
  ico: "image/x-icon",
};

const mediaTypeOfFormat = (format: string) => MEDIA_TYPES[format] ?? `image/${format}`;

/** Puts pictures into a package, each once however often it is shown. */
export class Media {
  readonly #paths = new Map<Uint8Array, string>();

  constructor(private readonly parts: PackageParts) {}

  link(from: string, { data, format }: { data: Uint8Array; format: string }): string {
    let path = this.#paths.get(data);
    path ??= this.parts.add(this.parts.next(`xl/media/image#.${format}`), mediaTypeOfFormat(format), data);
    this.#paths.set(data, path);
    return this.parts.link(from, "image", path);
  }
}
