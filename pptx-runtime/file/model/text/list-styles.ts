/** Text styles: the paragraph and run defaults of up to nine list levels. */

import {
  resolveColorNode,
  resolveFontRef,
  scaledAttr,
  statedAttr,
  type ThemeModel,
} from "../../../../ooxml/drawing/portable.ts";
import { type PartSource, readablePartTop, type XmlElement } from "../../../../ooxml/index.ts";
import { compact, HUNDREDTHS_PER_POINT, THOUSANDTHS_PER_PERCENT, unlessEmpty } from "../../../../shared/index.ts";
import { parsePlainShadow } from "../drawing/effects.ts";
import type { MediaRels } from "../records/context.ts";
import type { LevelStyle, MasterTextStyles, TextStyle } from "../records/inheritance.ts";
import { ALIGN_MAP, parseBullet, parseTabs, SPACINGS, spcPct, spcPts } from "./paragraph-properties.ts";

const LEVEL_ELEMENTS = Array.from({ length: 9 }, (_, level) => `a:lvl${level + 1}pPr`);

/** Reads the text styles of a master. One that can't be parsed has none. */
export function parseMasterTextStyles(
  master: PartSource | undefined,
  theme?: ThemeModel,
  mediaRels?: MediaRels,
): MasterTextStyles {
  const styles = readablePartTop(master)?.at("p:sldMaster", "p:txStyles");
  return compact({
    title: parseLstStyleLevels(styles?.child("p:titleStyle"), theme, mediaRels),
    body: parseLstStyleLevels(styles?.child("p:bodyStyle"), theme, mediaRels),
    other: parseLstStyleLevels(styles?.child("p:otherStyle"), theme, mediaRels),
  });
}

/** The style of all text outside placeholders, from the presentation part. */
export function parseDefaultTextStyle(
  presentation: PartSource | undefined,
  theme?: ThemeModel,
  mediaRels?: MediaRels,
): TextStyle | undefined {
  return parseLstStyleLevels(
    readablePartTop(presentation)?.at("p:presentation", "p:defaultTextStyle"),
    theme,
    mediaRels,
  );
}

/** Reads an element whose children are list levels. Undefined if none of them has any properties. */
export function parseLstStyleLevels(
  list: XmlElement | undefined,
  theme?: ThemeModel,
  mediaRels?: MediaRels,
): TextStyle | undefined {
  if (!list?.children.length) return undefined;
  const levels = LEVEL_ELEMENTS.map((name) => parseLvlPPr(list.child(name), theme, mediaRels));
  return levels.some(Boolean) ? { levels } : undefined;
}

function parseLvlPPr(level: XmlElement | undefined, theme?: ThemeModel, mediaRels?: MediaRels): LevelStyle | undefined {
  if (!level) return undefined;
  const fields: LevelStyle = {
    align: ALIGN_MAP.get(level.attr("algn")),
    bullet: parseBullet(level, { theme, mediaRels }, (size) => statedAttr(size, "val", THOUSANDTHS_PER_PERCENT)),
    rtl: level.flag("rtl"),
    marL: level.int("marL"),
    indent: level.int("indent"),
    ...parseTabs(level),
    hangingPunct: level.flag("hangingPunct"),
    ...runDefaults(level.child("a:defRPr"), theme),
  };
  for (const { element, percent, points } of SPACINGS) {
    const spacing = level.child(element);
    fields[percent] = spcPct(spacing);
    fields[points] = spcPts(spacing);
  }
  return unlessEmpty(fields);
}

/** The run defaults of a list level, or of a single paragraph. */
export function runDefaults(defRPr: XmlElement | undefined, theme: ThemeModel | undefined): LevelStyle | undefined {
  if (!defRPr) return undefined;
  const font = (name: string) => resolveFontRef(defRPr.child(name)?.attr("typeface"), theme);
  return unlessEmpty<LevelStyle>({
    fontSize: scaledAttr(defRPr, "sz", HUNDREDTHS_PER_POINT),
    bold: defRPr.flag("b"),
    italic: defRPr.flag("i"),
    underline: defRPr.attr("u") && defRPr.attr("u") !== "none" ? true : undefined,
    cap: defRPr.attr("cap"),
    color: resolveColorNode(defRPr.child("a:solidFill"), theme),
    shadow: parsePlainShadow(defRPr.at("a:effectLst", "a:outerShdw"), { theme }),
    latinFont: font("a:latin"),
    eaFont: defRPr.child("a:ea")?.attr("typeface") || undefined,
    csFont: font("a:cs"),
  });
}
