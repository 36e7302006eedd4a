/** Lists the texts of a chart, and whether they can be edited. */

import { isExternal } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { ChartModel } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { isWorkbookRel } from "../chart-parts.ts";
import { CACHED_TEXT_ONLY, type ExternalData, externalDataOf } from "./data-source.ts";
import { locate } from "./locate.ts";
import { spans } from "./span-tree.ts";
import { type ChartTextItem, ONLY_CLASSIC_CHARTS } from "./targets.ts";

type Restriction = Pick<ChartTextItem, "reason" | "warning">;

/** The texts of a classic chart part. Undefined without the part. Throws if it isn't well-formed. */
export function chartPartTexts(archive: PackageArchive, chartPath: string): ChartTextItem[] | undefined {
  const xml = archive.readText(chartPath);
  if (!xml) return undefined;
  const root = spans(xml);
  const onCachedText = restrictionOf(externalDataOf(archive, chartPath, root));
  return locate(root).map(({ target, text, cell, readOnlyReason }) => {
    const { reason = readOnlyReason, warning }: Restriction = cell ? onCachedText : {};
    return compact({ ...target, text, editable: reason === undefined, reason, warning });
  });
}

function restrictionOf(data: ExternalData | undefined): Restriction {
  if (!data || (isWorkbookRel(data.rel) && !isExternal(data.rel))) return {};
  if (isExternal(data.rel) && !data.autoUpdates) return { warning: CACHED_TEXT_ONLY };
  return { reason: "Chart text uses an unsupported or automatically refreshed external data source." };
}

/** The texts of a chart without a classic part. None of them can be edited. */
export function chartModelTexts({ title = "", categories, series }: ChartModel): ChartTextItem[] {
  const texts = [
    { field: "title" as const, text: title },
    ...categories.map((text, pointIndex) => ({ field: "category" as const, seriesIndex: 0, pointIndex, text })),
    ...series.map(({ name = "" }, seriesIndex) => ({ field: "seriesName" as const, seriesIndex, text: name })),
  ];
  return texts.filter(({ text }) => text).map((item) => ({ ...item, editable: false, reason: ONLY_CLASSIC_CHARTS }));
}
