/**
 * Plans the changes that an edit of a chart's texts makes in its part and its workbook. All checks are made here, and
 * nothing is stored.
 */
import { isExternal, resolveTarget } from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { isWorkbookRel } from "../chart-parts.ts";
import { ChartError } from "../errors.ts";
import { CACHED_TEXT_ONLY, type ExternalData, externalDataOf, refreshEndingPatch } from "./data-source.ts";
import { groupTexts, type LocatedChartText, locate } from "./locate.ts";
import { type ChartNumberEdit, planNumbers } from "./numbers.ts";
import { patchXml, type SpanPatch, textPatches } from "./span-patches.ts";
import { spans, type XmlSpanNode } from "./span-tree.ts";
import { type ChartTextEdit, type ChartTextEditResult, chartTextKey, ONLY_CLASSIC_CHARTS } from "./targets.ts";
import { patchWorkbook } from "./workbook-patch.ts";

export interface ChartPartPlan extends Pick<ChartTextEditResult, "warnings"> {
  readonly chartXml: string;
  /** The embedded workbook with the new data, and the chart part's relationship to it. */
  readonly workbook?: { readonly relId: string; readonly path: string; readonly bytes: Uint8Array };
}

type ChartTextPlan = ChartPartPlan & ChartTextEditResult;

interface Replacement {
  readonly located: LocatedChartText;
  readonly text: string;
}

const UNSUPPORTED_SOURCE = "Chart text references an unsupported or automatically refreshed external data source.";

/**
 * Plans an edit. Undefined if it changes nothing. Throws if it isn't possible. With `numbers`, which can be empty, the
 * edit replaces the data of the source, so a linked workbook no longer refreshes the chart automatically.
 */
export function planChartTextEdit(
  archive: PackageArchive,
  chartPath: string,
  edits: readonly ChartTextEdit[],
  numbers?: readonly ChartNumberEdit[],
): ChartTextPlan | undefined {
  const xml = archive.readText(chartPath);
  if (!xml) throw refused(ONLY_CLASSIC_CHARTS);
  const root = spans(xml);
  const replacements = expandEdits(locate(root), edits);
  const values = planNumbers(root, numbers ?? []);
  const patches = [...replacements.flatMap(patchesOf), ...values.patches];
  if (patches.length === 0) return undefined;

  const cellEdits = replacements.flatMap(({ located: { cell, text: source }, text }) =>
    cell && text !== source ? [{ ...cell, text, source }] : [],
  );
  const edited = [...cellEdits, ...values.cells];
  const update = edited.length > 0 ? (workbook: Uint8Array) => patchWorkbook(workbook, edited) : undefined;
  return {
    ...planData(archive, chartPath, root, patches, update, numbers !== undefined),
    affectedText: replacements.map(({ located }) => located.target),
  };
}

/** Returns the patched chart part with its workbook after `update`. New data for a linked workbook ends the link. */
export function planData(
  archive: PackageArchive,
  chartPath: string,
  root: XmlSpanNode,
  patches: readonly SpanPatch[],
  update: ((workbook: Uint8Array) => Uint8Array) | undefined,
  replacesSource: boolean,
): ChartPartPlan {
  const source = externalDataOf(archive, chartPath, root);
  const isReplaced = replacesSource && source?.autoUpdates && source.rel && isExternal(source.rel);
  const data = isReplaced ? { ...source, autoUpdates: false } : source;
  const chartXml = patchXml(root.xml, isReplaced ? [...patches, refreshEndingPatch(source)] : patches);
  return { chartXml, ...planWorkbook(archive, chartPath, data, update) };
}

/** Adds the other copies of the edited cells. Editing a cached text changes its cell, and so all of its copies. */
function expandEdits(texts: readonly LocatedChartText[], edits: readonly ChartTextEdit[]): Replacement[] {
  const cellKey = ({ cell }: LocatedChartText) => JSON.stringify(cell ?? null);
  const byKey = groupTexts(texts, ({ target }) => chartTextKey(target));
  const byCell = groupTexts(texts, cellKey);
  const soleText = (key: string) => {
    const [located, another] = byKey.get(key) ?? [];
    if (!located || another) throw badTarget(key);
    return located;
  };

  const requested = new Set<string>();
  const textByKey = new Map<string, string>();
  for (const edit of edits) {
    const key = chartTextKey(edit);
    if (requested.has(key)) throw badTarget(key);
    requested.add(key);
    const located = soleText(key);
    for (const { target } of (located.cell && byCell.get(cellKey(located))) ?? [located]) {
      const copyKey = chartTextKey(target);
      if ((textByKey.get(copyKey) ?? edit.replace) !== edit.replace) {
        throw refused("Conflicting translations for chart caches referencing the same cell.");
      }
      textByKey.set(copyKey, edit.replace);
    }
  }
  return [...textByKey].map(([key, text]) => ({ located: soleText(key), text }));
}

function patchesOf({ located, text }: Replacement): SpanPatch[] {
  if (located.readOnlyReason) throw refused(located.readOnlyReason);
  if (text === located.text) return [];
  const lines = text.split("\n");
  const fits =
    lines.length === located.lines.length && located.lines.every((nodes, row) => nodes.length > 0 || !lines[row]);
  if (!fits) {
    throw refused(
      located.isRich
        ? "Preserve the original paragraph boundaries when replacing chart rich text."
        : "Chart cache strings cannot contain paragraph breaks.",
    );
  }
  return located.lines.flatMap((nodes, row) => textPatches(nodes, lines[row] ?? ""));
}

function planWorkbook(
  archive: PackageArchive,
  chartPath: string,
  data: ExternalData | undefined,
  update: ((workbook: Uint8Array) => Uint8Array) | undefined,
): Pick<ChartPartPlan, "warnings" | "workbook"> {
  if (!update) return { warnings: [] };
  if (data && isExternal(data.rel)) {
    if (data.autoUpdates) throw refused(UNSUPPORTED_SOURCE);
    return { warnings: [CACHED_TEXT_ONLY] };
  }

  const rel = [data?.rel, ...archive.readRels(chartPath).values()].find(isWorkbookRel);
  if (!rel) {
    if (data) throw refused(UNSUPPORTED_SOURCE);
    return { warnings: [] };
  }
  if (isExternal(rel)) throw refused("External chart workbooks are not editable by translation.");
  const path = resolveTarget(chartPath, rel.target);
  const bytes = archive.readBytes(path);
  if (!bytes) throw refused("Missing embedded chart workbook.");
  return { warnings: [], workbook: { relId: rel.id, path, bytes: update(bytes) } };
}

function badTarget(key: string): ChartError {
  return refused(`Chart text target ${key} is missing, duplicate or ambiguous; re-read the slide.`);
}

function refused(message: string): ChartError {
  return new ChartError("CHART_TEXT_REFUSED", message);
}
