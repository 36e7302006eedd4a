import { LruCache } from "../../../shared/index.ts";
import type { TextRunStyle } from "../../render/index.ts";
import { aliasesOf } from "./discovery/aliases.ts";
import { displayFor, rankFaces, styleDistance } from "./discovery/face-ranking.ts";
import { buildFamilyIndex, type FamilyIndex } from "./discovery/family-index.ts";
import { type FontFolders, machineFontFolders } from "./discovery/font-folders.ts";
import { buildIndex, type FontIndex } from "./discovery/font-index.ts";
import { substitutesFor } from "./discovery/substitutes.ts";
import { type FaceLocation, facesInFile, type InstalledFace, readFaceBytes } from "./font-file.ts";
import { fontKey, type StyleCode, styleCode, weightNumber } from "./font-key.ts";
import { ParsedFace } from "./parsed-face.ts";

/** A request for a face. `fontFamily` is a single name and not a list. */
export type FontRequest = Pick<TextRunStyle, "fontFamily" | "bold" | "italic" | "substScript">;

export interface ResolvedFace extends InstalledFace {
  readonly font: ParsedFace;
  /** A family name under which the editing page finds the same face. */
  readonly family: string;
  /** Whether the face is a replacement, because neither the family nor an alias was found. */
  readonly substituted?: true;
}

const MAX_FACE_DIRS = 96;
const MAX_PARSED_FACES = 48;

/** The suffixes of style files after the family's name. */
const STYLE_SUFFIXES: Record<StyleCode, string[]> = {
  "11": ["bolditalic", "bi", "w7", "w6"],
  "10": ["bold", "bd", "b", "w7", "w6"],
  "01": ["italic", "it", "i", "oblique"],
  "00": ["", "regular", "w4", "w3"],
};

/**
 * Chooses the face for measuring and drawing a family. The folders are listed when it is first used. Most families are
 * found by the names of their files, and only the others by the names within the files.
 */
export class FontRegistry {
  /** The faces in each font file, by the file's path. */
  readonly #faceDirs = new LruCache<string, InstalledFace[]>(MAX_FACE_DIRS);
  readonly #parsed = new LruCache<string, ParsedFace | undefined>(MAX_PARSED_FACES);
  #builtIndex: FontIndex | undefined;
  #families: FamilyIndex | undefined;

  constructor(
    private readonly folders: () => FontFolders = machineFontFolders,
    private readonly platform: string = process.platform,
  ) {}

  resolve(request: FontRequest): ResolvedFace | undefined {
    const { fontFamily, substScript } = request;
    const own = this.#find(fontFamily, request);
    if (own) return own;
    const substitutes = substitutesFor(fontFamily, substScript, this.platform);
    const substitute = firstFound(substitutes, (family) => this.#find(family, request));
    return substitute && { ...substitute, substituted: true };
  }

  /** The names under which the installed families are offered to people. */
  families(): string[] {
    this.#families ??= buildFamilyIndex(this.#index.paths);
    const names = [...this.#families].flatMap(([key, [face]]) => (face && displayFor(face, key)) || []);
    // Names with a leading dot belong to fonts for the system's own interface.
    return [...new Set(names)].filter((name) => !name.startsWith("."));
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

  /** Finds the family with the most similar style, or else one of its aliases. */
  #find(family: string, request: FontRequest): ResolvedFace | undefined {
    const aliases = aliasesOf(family);
    const filed = firstFound([family, ...aliases], (name) => this.#byFileName(name, request));
    if (!filed?.famKeys.includes(fontKey(family))) {
      const named = (name: string) => this.#byFamilyName(name, request);
      return named(family) ?? filed ?? firstFound(aliases, named);
    }
    // The name of a file doesn't always tell the style: that of Georgia in bold italic is "georgiaz".
    const distance = request.bold || request.italic ? styleDistance(filed, request) : 0;
    const nearer = distance > 0 ? this.#byFamilyName(family, request) : undefined;
    return nearer && styleDistance(nearer, request) < distance ? nearer : filed;
  }

  #byFileName(family: string, request: FontRequest): ResolvedFace | undefined {
    const { files, cloud } = this.#index;
    const key = fontKey(family);
    if (!key) return undefined;
    const bestIn = (paths: readonly string[]) => {
      const faces = paths.flatMap((path) => this.#faceDirs.getOrCreate(path, () => facesInFile(path)));
      return this.#firstParsed(rankFaces(faces, key, request, fontKey(request.fontFamily)), family);
    };
    const paths = fileSuffixes(request).flatMap((suffix) => files.get(key + suffix) ?? []);
    return firstFound(paths, (path) => bestIn([path])) ?? bestIn(cloud.get(key) ?? []);
  }

  #byFamilyName(family: string, request: FontRequest): ResolvedFace | undefined {
    this.#families ??= buildFamilyIndex(this.#index.paths);
    const key = fontKey(family);
    const ranked = rankFaces(this.#families.get(key) ?? [], key, request, key);
    ranked.sort((a, b) => styleDistance(a, request) - styleDistance(b, request));
    return this.#firstParsed(ranked, family);
  }

  /** `family` is the name under which the faces were found. */
  #firstParsed(faces: readonly InstalledFace[], family: string): ResolvedFace | undefined {
    return firstFound(faces, (face) => {
      const font = this.#parseFace(face);
      return font && { ...face, font, family: displayFor(face, fontKey(family)) || family };
    });
  }

  #parseFace(location: FaceLocation): ParsedFace | undefined {
    return this.#parsed.getOrCreate(`${location.path}#${location.offset}`, () => {
      const bytes = readFaceBytes(location);
      return bytes && ParsedFace.parse(bytes);
    });
  }
}

export const sharedRegistry = new FontRegistry();

function firstFound<Item>(
  items: readonly Item[],
  find: (item: Item) => ResolvedFace | undefined,
): ResolvedFace | undefined {
  for (const item of items) {
    const found = find(item);
    if (found) return found;
  }
  return undefined;
}

/**
 * The suffixes of files for a request. A weight number has priority, and the regular file is used if a style has none.
 */
function fileSuffixes(request: FontRequest): string[] {
  const weight = weightNumber(request.fontFamily);
  return [...(weight ? [weight] : []), ...STYLE_SUFFIXES[styleCode(request)], "", "regular"];
}
