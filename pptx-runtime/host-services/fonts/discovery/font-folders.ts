/** The font folders of each system and of its Office applications. They are only ever read. */
import { existsSync, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { orElse } from "../../../../shared/index.ts";

export interface FontFolders {
  /** Folders with font files. If two have a file of the same name, that of the earlier folder is used. */
  readonly flat: readonly string[];
  /** Folders with a subfolder for each family. */
  readonly cloudRoots: readonly string[];
  /** The folders whose fonts a page can't use by their family names. */
  readonly privateDirs: readonly string[];
}

const OFFICE_APPS = ["Microsoft PowerPoint", "Microsoft Word", "Microsoft Excel"];
const APPLE_ASSETS = "/System/Library/AssetsV2";
const APPLE_FONT_SUBSETS =
  "/System/Library/PrivateFrameworks/FontServices.framework/Versions/A/Resources/Fonts/Subsets";
const CLOUD_FONT_CACHES: Readonly<Record<string, string>> = {
  darwin: "Library/Group Containers/UBF8T346G9.Office/FontCache",
  win32: "AppData/Local/Microsoft/FontCache",
};

export function machineFontFolders(
  platform: string = process.platform,
  home = homedir(),
  appleAssets = APPLE_ASSETS,
): FontFolders {
  const mac = platform === "darwin";
  const office = mac ? OFFICE_APPS.map((name) => `/Applications/${name}.app/Contents/Resources/DFonts`) : [];
  const appleRoots = mac ? appleFontRoots(appleAssets) : [];
  const apple = mac ? [...appleRoots.flatMap((root) => inEachEntry(root, "AssetData")), APPLE_FONT_SUBSETS] : [];
  const cloudCache = CLOUD_FONT_CACHES[platform];
  const cloudRoots = cloudCache ? inEachEntry(join(home, cloudCache), "CloudFonts") : [];
  const packaged = packagedFontsDir();
  return {
    flat: [packaged, ...systemFontDirs(platform, home), ...office, ...apple],
    cloudRoots,
    privateDirs: [packaged, ...office, ...appleRoots, APPLE_FONT_SUBSETS, ...cloudRoots],
  };
}

/** The names in a folder. Empty if it can't be read. */
export function listFolder(folder: string): string[] {
  return orElse(() => readdirSync(folder), []);
}

/**
 * The folders to which macOS downloads fonts, such as PingFang. They are numbered by release, and the newest is first.
 */
function appleFontRoots(assets: string): string[] {
  return listFolder(assets)
    .filter((name) => name.startsWith("com_apple_MobileAsset_Font"))
    .sort((a, b) => b.localeCompare(a, "en", { numeric: true }))
    .map((name) => join(assets, name));
}

function inEachEntry(root: string, name: string): string[] {
  return listFolder(root).map((entry) => join(root, entry, name));
}

/** A folder with its subfolders, which Linux and macOS use to organise fonts. Links are not followed. */
function withSubfolders(folder: string): string[] {
  const entries = orElse(() => readdirSync(folder, { withFileTypes: true }), []);
  const subfolders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(folder, name));
  return [folder, ...subfolders.flatMap(withSubfolders)];
}

function systemFontDirs(platform: string, home: string): string[] {
  switch (platform) {
    case "darwin":
      return [
        "/System/Library/Fonts",
        "/System/Library/Fonts/Supplemental",
        ...["/Library/Fonts", join(home, "Library/Fonts")].flatMap(withSubfolders),
      ];
    case "win32":
      return [
        join(process.env.SystemRoot || "C:\\Windows", "Fonts"),
        join(home, "AppData/Local/Microsoft/Windows/Fonts"),
      ];
    case "openserrin":
      return ["/system/fonts"];
    default:
      return [
        "/usr/share/fonts",
        "/usr/local/share/fonts",
        join(home, ".fonts"),
        join(home, ".local/share/fonts"),
      ].flatMap(withSubfolders);
  }
}

/** The fonts that come with the program. */
function packagedFontsDir(): string {
  const { TOVEL_CORPUS_FONTS_DIR: named, QUORVEL_RESOURCE_ROOT: resourceRoot } = process.env;
  if (named) return named;
  const nearby = selfAndAncestors(process.cwd()).flatMap((dir) => [join(dir, "fonts"), join(dir, "resources/fonts")]);
  const preferred = join(resourceRoot || process.cwd(), "fonts");
  return [preferred, ...nearby].find((dir) => existsSync(dir)) ?? preferred;
}

function selfAndAncestors(folder: string): string[] {
  const parent = dirname(folder);
  return parent === folder ? [folder] : [folder, ...selfAndAncestors(parent)];
}
