/** Registers replacements for fonts that the opened workbook uses and the machine lacks. */
import { FONT_REGISTRY, type FontFaces, type FontSpec } from "./registry.ts";

const SCOPE = "__cell-scope ";
const LATIN_RANGE = "U+0000-024F, U+1E00-1EFF, U+2000-206F, U+20A0-20CF, U+2100-214F";
const GENERIC = new Set(["serif", "sans-serif", "monospace", "cursive", "fantasy", "system-ui"]);

/** The names under which replacements are registered for the grid's canvases only, by the family in lower case. */
const cellScope = new Map<string, string>();
const loads = new Map<string, Promise<unknown>>();
/** The replacements as CSS rules for other documents. */
const rules = new Map<FontFace, string>();

/** The fonts as a style sheet for printing, where amounts must fit into their cells in the same way. */
export const fontFaceRules = (): string => [...rules.values()].join("");

const keyOf = (family: string): string =>
  family
    .trim()
    .replace(/^@|^["']|["']$/g, "")
    .toLowerCase();

/** The lists of fonts with which texts were drawn. */
const drawn = new Set<string>();

/**
 * Loads the replacement for a font that wasn't in the file, as after pasting. `onCome` is called when it was loaded, if
 * that was necessary.
 */
export function loadDrawnFonts(list: string, onCome: () => void): void {
  if (drawn.has(list)) return;
  drawn.add(list);
  const missing = list.split(",").filter((name) => FONT_REGISTRY.has(keyOf(name)) && !loads.has(keyOf(name)));
  if (missing.length > 0)
    loadWorkbookFonts(missing)
      .catch(() => {})
      .then(onCome);
}

export async function loadWorkbookFonts(families: readonly string[]): Promise<void> {
  await Promise.all(
    families.map((name) => {
      const key = keyOf(name);
      const spec = FONT_REGISTRY.get(key);
      if (!spec) return undefined;
      const load = loads.get(key) ?? loadFamily(spec);
      loads.set(key, load);
      return load;
    }),
  );
}

async function loadFamily(spec: FontSpec): Promise<void> {
  const pending: Promise<unknown>[] = [];
  if (spec.skipIfLocal && (await isInstalled(spec.skipIfLocal))) {
    if (spec.whenGenuine) addFaces(spec.family, spec.whenGenuine, pending);
  } else {
    registerFontSpec(spec, pending);
  }
  await Promise.all(pending);
}

async function isInstalled(font: string): Promise<boolean> {
  return new FontFace("__probe", `local("${font}")`).load().then(
    () => true,
    () => false,
  );
}

function registerFontSpec(spec: FontSpec, pending: Promise<unknown>[]): void {
  const name = spec.scopeToCanvas ? `${SCOPE}${spec.family}` : spec.family;
  if (spec.scopeToCanvas) cellScope.set(spec.family.toLowerCase(), name);
  addFaces(name, spec, pending);
  if (spec.latin) addFaces(name, spec.latin, pending, LATIN_RANGE);
}

function addFaces(name: string, faces: FontFaces, pending: Promise<unknown>[], unicodeRange?: string): void {
  const add = (source: string, weight: string, sizeAdjust: string | undefined) => {
    const face = new FontFace(name, source, { weight, ...(unicodeRange && { unicodeRange }) });
    // Some browsers only accept this property after the font face was created.
    if (sizeAdjust) Object.assign(face, { sizeAdjust });
    document.fonts.add(face);
    const settings = [
      `font-family:"${name.replace(SCOPE, "")}"`,
      `src:${source}`,
      `font-weight:${weight}`,
      unicodeRange && `unicode-range:${unicodeRange}`,
      sizeAdjust && `size-adjust:${sizeAdjust}`,
    ];
    rules.set(face, `@font-face{${settings.filter(Boolean).join(";")}}`);
    pending.push(
      face.load().catch((error: unknown) => {
        // A font face that can't be loaded is removed, so that the browser uses its own fallback.
        document.fonts.delete(face);
        rules.delete(face);
        throw error;
      }),
    );
  };
  add(faces.regular, "400", faces.sizeAdjust);
  if (faces.bold) add(faces.bold, "700", faces.boldSizeAdjust);
}

/** The list of fonts for drawing a cell, with the canvas-only names of replacements. */
export function rewriteFontFamilyList(list: string, scope: ReadonlyMap<string, string> = cellScope): string {
  if (scope.size === 0) return list;
  const entries = list.split(",");
  const names = entries.map((entry) =>
    entry
      .trim()
      .replace(/^['"]|['"]$/g, "")
      .trim(),
  );
  const at = names.findIndex((name) => scope.has(name.toLowerCase()));
  const scoped = scope.get(names[at]?.toLowerCase() ?? "");
  const entry = entries[at];
  const areOthersGeneric = names.every((name, index) => index === at || GENERIC.has(name.toLowerCase()));
  if (!scoped || entry === undefined || !areOthersGeneric) return list;
  const quoted = `"${scoped}"`;
  return entries.with(at, entry.replace(/\S(?:.*\S)?/, quoted)).join(",");
}
