/**
 * Caches what many slides read from one theme, master, layout or presentation part, for each version of that part. All
 * of it is shared, so nothing from here may become part of a slide's model, which edits change in place.
 */

import { parseTheme, type ThemeModel } from "../../../ooxml/drawing/portable.ts";
import { resolveTarget } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import type { MediaRels } from "../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";

export const TABLE_STYLES_PATH = "ppt/tableStyles.xml";

/** A theme with a colour map. Equal colour maps give the same record, which is necessary for `themedReading`. */
export function readTheme(
  archive: PackageArchive,
  themePath: string | undefined,
  clrMap: ThemeModel["clrMap"],
): ThemeModel | undefined {
  const variants = themePath === undefined ? undefined : archive.derive(themePath, themeVariants);
  if (!variants || !clrMap) return variants?.plain;
  return getOrCreate(variants.mapped, JSON.stringify(clrMap), () => ({ ...variants.plain, clrMap }));
}

function themeVariants(themeXml: string): { plain: ThemeModel; mapped: Map<string, ThemeModel> } {
  return { plain: parseTheme(themeXml), mapped: new Map() };
}

const NO_THEME = {};

/** Caches a reader whose result depends on a part's text, its pictures and a theme from `readTheme`. */
export function themedReading<T>(read: (xml: string, theme: ThemeModel | undefined, mediaRels: MediaRels) => T) {
  const withReadings = (xml: string) => ({ xml, byTheme: new WeakMap<object, { value: T }>() });
  return (archive: PackageArchive, path: string | undefined, theme: ThemeModel | undefined): T | undefined => {
    const part = path === undefined ? undefined : archive.derive(path, withReadings);
    if (!part) return undefined;
    return getOrCreate(part.byTheme, theme ?? NO_THEME, () => ({
      value: read(part.xml, theme, partMediaRels(archive, path ?? "")),
    })).value;
  };
}

/** The positions of slides. They depend on two parts: the presentation and its relationships. */
function slideOrders(): WeakMap<object, ReadonlyMap<string, number>> {
  return new WeakMap();
}

/** A slide's index in the presentation. Undefined if it isn't listed or the list can't be read. */
export function slidePosition(archive: PackageArchive, slidePath: string): number | undefined {
  try {
    const orders = archive.derive(PRESENTATION_PATH, slideOrders);
    const rels = archive.readRels(PRESENTATION_PATH);
    const order = orders?.get(rels) ?? firstPositions(archive.readPresentation().slidePaths);
    orders?.set(rels, order);
    return order.get(slidePath);
  } catch {
    return undefined;
  }
}

function firstPositions(paths: readonly string[]): Map<string, number> {
  return new Map(paths.map((path, position) => [path, position] as const).reverse());
}

/** The package paths of a part's images by relationship id. */
export function partMediaRels(archive: PackageArchive, partPath: string): Map<string, string> {
  const images = new Map<string, string>();
  for (const { id, type, target } of archive.readRels(partPath).values()) {
    if (type.endsWith("/image")) images.set(id, resolveTarget(partPath, target));
  }
  return images;
}
