import { readFileSync } from "node:fs";
import { LruCache } from "../../../../shared/index.ts";
import type { TextRunStyle } from "../../../pptx-render/index.ts";
import { attempt } from "../attempt.ts";
import { aliasesOf } from "./discovery/aliases.ts";
import { displayFor, rankFaces } from "./discovery/face-ranking.ts";
import { type FontFolders, machineFontFolders } from "./discovery/font-folders.ts";
import { buildIndex, type FontIndex } from "./discovery/font-index.ts";
import { substitutesFor } from "./discovery/substitutes.ts";
import { fontKey, type StyleCode, styleCode, weightNumber } from "./font-key.ts";
import { ParsedFace } from "./parsed-face.ts";
import { extractFace } from "./sfnt/extract-face.ts";
import { type FaceDirEntry, readFaceDir } from "./sfnt/face-directory.ts";

/** `fontFamily` is one name here, not a list. */
export type FontRequest = Pick<TextRunStyle, "fontFamily" | "bold" | "italic" | "substScript">;

export interface FaceLocation {
  readonly path: string;
  readonly offset: number;
}

export interface ResolvedFace extends FaceLocation {
  readonly font: ParsedFace;
  /** A family name under which the editing page finds the same face. */
  readonly family: string;
  /** Neither the family nor an alias of it was found. */
  readonly substituted?: true;
}

const MAX_FACE_DIRS = 96;
const MAX_PARSED_FACES = 48;

/** What follows the family in the name of a style's file. */
const STYLE_SUFFIXES: Record<StyleCode, string[]> = {
  "11": ["bolditalic", "bi", "w7", "w6"],
  "10": ["bold", "bd", "b", "w7", "w6"],
  "01": ["italic", "it", "i", "oblique"],
  "00": ["", "regular", "w4", "w3"],
};

/** Picks the face with which a family is measured and drawn. The folders are listed once, on first use. */
export class FontRegistry {
  readonly #faceDirs = new LruCache<string, FaceDirEntry[]>(MAX_FACE_DIRS);
  readonly #parsed = new LruCache<string, ParsedFace | undefined>(MAX_PARSED_FACES);
  #builtIndex: FontIndex | undefined;

  constructor(
    private readonly folders: () => FontFolders = machineFontFolders,
    private readonly platform: string = process.platform,
  ) {}

  resolve(request: FontRequest): ResolvedFace | undefined {
    const { fontFamily, substScript } = request;
    const own = this.#firstFound(withAliases(fontFamily), request) ?? this.#fromCloudPrefix(request);
    if (own) return own;
    const substitutes = substitutesFor(fontFamily, substScript, this.platform).flatMap(withAliases);
    const substitute = this.#firstFound(substitutes, request);
    return substitute && { ...substitute, substituted: true };
  }

  /** Whether a page is unable to load the file's faces by their family name. */
  isPrivate(path: string): boolean {
    return this.#index.privateDirs.some((dir) => path.startsWith(dir));
  }

  stats(): { parsed: number; faceDirs: number } {
    return { parsed: this.#parsed.size, faceDirs: this.#faceDirs.size };
  }

  get #index(): FontIndex {
    this.#builtIndex ??= buildIndex(this.folders());
    return this.#builtIndex;
  }

  #firstFound(families: readonly string[], request: FontRequest): ResolvedFace | undefined {
    const { files, cloud } = this.#index;
    const suffixes = fileSuffixes(request);
    for (const family of families) {
      const key = fontKey(family);
      if (!key) continue;
      for (const suffix of suffixes) {
        const path = files.get(key + suffix);
        const found = path && this.#loadBest([path], family, request);
        if (found) return found;
      }
      const found = this.#loadBest(cloud.get(key) ?? [], family, request);
      if (found) return found;
    }
    return undefined;
  }

  /** A cloud folder also holds the relatives of its family: "Aptos" has "Aptos Display". */
  #fromCloudPrefix(request: FontRequest): ResolvedFace | undefined {
    const key = fontKey(request.fontFamily);
    const [longest] = [...this.#index.cloud]
      .filter(([prefix]) => key.startsWith(prefix))
      .sort(([a], [b]) => b.length - a.length);
    const paths = longest?.[1] ?? [];
    const holdsFamily = paths.some((path) => this.#facesOf(path).some(({ famKeys }) => famKeys.includes(key)));
    return holdsFamily ? this.#loadBest(paths, request.fontFamily, request) : undefined;
  }

  /** The best face that parses, of all faces in files that were found under the name `family`. */
  #loadBest(paths: readonly string[], family: string, request: FontRequest): ResolvedFace | undefined {
    const wantKey = fontKey(family);
    const faces = paths.flatMap((path) => this.#facesOf(path).map((face) => ({ ...face, path })));
    for (const face of rankFaces(faces, wantKey, request, fontKey(request.fontFamily))) {
      const font = this.#parseFace(face);
      if (font) return { font, family: displayFor(face, wantKey) || family, path: face.path, offset: face.offset };
    }
    return undefined;
  }

  #facesOf(path: string): FaceDirEntry[] {
    return this.#faceDirs.getOrCreate(path, () => attempt(() => readFaceDir(readFileSync(path))) ?? []);
  }

  #parseFace(location: FaceLocation): ParsedFace | undefined {
    return this.#parsed.getOrCreate(`${location.path}#${location.offset}`, () => {
      const bytes = readFaceBytes(location);
      return bytes && ParsedFace.parse(bytes);
    });
  }
}

export const sharedRegistry = new FontRegistry();

/** A face of a file on disk as a font of its own. */
export function readFaceBytes({ path, offset }: FaceLocation): Uint8Array | undefined {
  return attempt(() => extractFace(readFileSync(path), offset));
}

function withAliases(family: string): string[] {
  return [family, ...aliasesOf(family)];
}

/** A weight number in the request comes first, and a styled request falls back to the regular file. */
function fileSuffixes(request: FontRequest): Set<string> {
  const weight = weightNumber(request.fontFamily);
  return new Set([...(weight ? [weight] : []), ...STYLE_SUFFIXES[styleCode(request)], "", "regular"]);
}
