/**
 * Writes a sheet's conditional formats. Unchanged rules keep their XML, since the grid doesn't know all of their
 * settings.
 */
import { parseTheme } from "../../../../ooxml/drawing/portable.ts";
import { type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import {
  type CellStyle,
  type ConditionalRule,
  cellAddress,
  type WorkbookCfState,
} from "../../../../shared/workbook/index.ts";
import { parseRoot } from "../../package/index.ts";
import { differentialStyle, type Formats, formatsOf } from "../../reading/formats/styles.ts";
import { readConditionalRules } from "../../reading/sheets/rules.ts";
import { type Draft, incomingExpression, SHEET_ORDER, worksheetOf } from "../draft/draft.ts";
import { EXTENSION_FORMULA_NS, EXTENSION_NS, on } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { addressesOf } from "../references/addresses.ts";
import { highlightRuleXml } from "./highlights.ts";
import {
  colorScaleRuleXml,
  dataBarRuleXml,
  dataBarTwinXml,
  differentialFormatXml,
  extendedIconSetXml,
  iconSetRuleXml,
  isExtendedOnly,
  lookOf,
  refuseRule,
} from "./scales.ts";

const EXTENSION_URI = "{78C0D931-6437-407d-A8EE-F0AAD7539E65}";

function ruleXml(
  draft: Draft,
  { rule, ranges }: WorkbookCfState["rules"][number],
  attributes: XmlAttributes,
  twinId: string,
): string {
  if (rule.type === "colorScale") return colorScaleRuleXml(rule, attributes);
  if (rule.type === "dataBar") return dataBarRuleXml(rule, attributes, twinId);
  if (rule.type === "iconSet") return iconSetRuleXml(rule, attributes);
  if (rule.type !== "highlightCell") refuseRule("Unsupported conditional-format rule.");
  return highlightRuleXml(
    rule,
    attributes,
    cellAddress(ranges[0]?.startRow ?? 0, ranges[0]?.startColumn ?? 0),
    (formula) => incomingExpression(draft, formula),
  );
}

/** The part of a rule that is stored in the sheet's extensions. */
function twinXml({ rule }: WorkbookCfState["rules"][number], id: string, own: XmlAttributes = {}): string | undefined {
  if (isExtendedOnly(rule)) return extendedIconSetXml(rule, { ...own, id });
  return rule.type === "dataBar" ? dataBarTwinXml(rule, id) : undefined;
}

/**
 * A key with all settings of a rule that the grid knows, except its cells. Equal keys mean that a rule is unchanged, so
 * its XML is kept. `settings` are all those that need no treatment here, new ones included: without them, a save would
 * lose their changes.
 */
function meaningOf(rule: ConditionalRule, look: Partial<CellStyle> = {}): string {
  const { ranges, priority, stopIfTrue, dxfIndex, operator, formulas, cfvos, colors, ...others } = rule;
  const { negativeSameAsPositive, negativeColor = "#FF0000", gradient = true, ...settings } = others;
  const { ruleType, iconSetName } = settings;
  const bar = ruleType === "dataBar" && [negativeSameAsPositive ? colors[0] : negativeColor, gradient];
  const condition = [
    // The type of a rule for texts says the same, so some programs omit the operator.
    settings.text === undefined && operator,
    (ruleType === "cellIs" || ruleType === "expression") && formulas,
  ];
  const steps = cfvos
    .slice(iconSetName ? 1 : 0)
    .map(({ kind, value, gte = true }) => (/min|max/i.test(kind) ? kind.slice(-3).toLowerCase() : [kind, value, gte]));
  const borders = [look.borderLeft, look.borderRight, look.borderTop, look.borderBottom].map(
    (edge) => edge && [edge.style, (edge.color ?? "#000000").toUpperCase()],
  );
  const flags = [look.bold, look.italic, look.strikethrough, look.underline].map(Boolean);
  return JSON.stringify([
    settings,
    condition,
    steps,
    colors.join().toUpperCase(),
    String(bar).toUpperCase(),
    flags,
    borders,
    look.fontColor?.toUpperCase(),
    look.fillColor?.toUpperCase(),
  ]);
}

interface Placed {
  readonly node: XmlNode;
  readonly block: XmlNode;
  readonly sqref: string | undefined;
}

function formatsOfFile({ opened, bookPath }: Draft): Formats {
  const { parts } = opened.package;
  const theme = parts.text(parts.linked(bookPath, "theme")[0]);
  return formatsOf(parts.root(parts.linked(bookPath, "styles")[0]), theme ? parseTheme(theme) : undefined);
}

export function applyConditionalFormats(draft: Draft, { sheetId, rules }: WorkbookCfState): void {
  const { frame } = worksheetOf(draft, sheetId);
  const formats = formatsOfFile(draft);
  const meaning = (xml: string, twin = "", given?: Partial<CellStyle>) => {
    const list = `<conditionalFormattings><conditionalFormatting>${twin}</conditionalFormatting></conditionalFormattings>`;
    const root = parseRoot(
      `<sheet><conditionalFormatting>${xml}</conditionalFormatting><extLst><ext>${list}</ext></extLst></sheet>`,
    );
    const inline = root?.at("conditionalFormatting", "cfRule", "dxf");
    const [rule] = root ? readConditionalRules(root, formats.palette, () => -1) : [];
    return (
      rule &&
      meaningOf(
        rule,
        given ?? (inline ? differentialStyle(inline, formats) : draft.opened.file.dxfStyles[rule.dxfIndex ?? -1]),
      )
    );
  };
  let [extendedList] = frame.find("conditionalFormattings");
  const placed = (blocks: readonly XmlNode[]): Placed[] =>
    blocks.flatMap((block) =>
      block.all("cfRule").map((node) => ({ node, block, sqref: block.attr("sqref") ?? block.child("sqref")?.text })),
    );
  const extended = placed(extendedList?.children ?? []);
  const plain = placed(frame.all("conditionalFormatting")).map((rule) => ({
    ...rule,
    twin: extended.find(({ node }) => node.attr("id") === (rule.node.find("id")[0]?.text ?? "")),
  }));
  const alone = extended
    .filter((rule) => !plain.some(({ twin }) => twin === rule))
    .map((rule) => ({ ...rule, twin: rule }));
  const unused = new Set(
    [...plain, ...alone].map((rule) => ({
      ...rule,
      meaning: meaning(String(rule.node), String(rule.twin?.node ?? "")),
    })),
  );
  frame.drop("conditionalFormatting");
  extendedList?.drop("conditionalFormatting");

  for (const [at, wanted] of rules.entries()) {
    const { storedPriority, type } = wanted.rule;
    // The grid can't show this rule, so it is unchanged.
    const isUnshown = wanted.ranges.length === 0;
    const stored = [...unused].filter(({ node }) => storedPriority && node.attr("priority") === String(storedPriority));
    const sought =
      isUnshown || stored.length > 0
        ? ""
        : meaning(ruleXml(draft, wanted, {}, "new"), twinXml(wanted, "new"), lookOf(wanted.rule.style));
    const equal = isUnshown || stored.length > 0 ? stored : [...unused].filter((rule) => rule.meaning === sought);
    const kept = isUnshown
      ? equal.find(({ node }) => (node.attr("type") ?? "expression") === type)
      : (equal.find(({ sqref }) => sqref === addressesOf(wanted.ranges)) ?? equal[0]);
    // The cells of the rule were removed.
    if (isUnshown && !kept) continue;
    const sqref = isUnshown ? kept?.sqref : addressesOf(wanted.ranges);
    const own = { priority: at + 1, stopIfTrue: on(wanted.stopIfTrue) };
    if (kept) unused.delete(kept);
    kept?.node.set(isUnshown ? { priority: own.priority } : { ...own, stopIfTrue: own.stopIfTrue ?? null });
    const id = `{${crypto.randomUUID().toUpperCase()}}`;
    const twin = kept ? kept.twin?.node : twinXml(wanted, id, own);
    if (twin) {
      const prefix = kept?.twin?.block.child("sqref")?.prefix ?? "xm:";
      const declaration = `xmlns:${prefix.slice(0, -1)}`;
      const namespace = kept ? kept.twin?.block.attr(declaration) : EXTENSION_FORMULA_NS;
      extendedList ??= frame
        .ensure("extLst", SHEET_ORDER)
        .add(xmlTag("ext", { uri: EXTENSION_URI, "xmlns:x14": EXTENSION_NS }))
        .add("<x14:conditionalFormattings/>");
      const holder = extendedList.add(xmlTag("conditionalFormatting", { [declaration]: namespace }));
      holder.add(twin);
      holder.add(xmlTag(`${prefix}sqref`, {}, sqref));
      if (kept ? twin === kept.node : isExtendedOnly(wanted.rule)) continue;
    }
    const dxfId =
      !kept && wanted.rule.type === "highlightCell"
        ? draft.styles.differential(differentialFormatXml(wanted.rule.style))
        : undefined;
    frame
      .add(xmlTag("conditionalFormatting", { pivot: kept?.block.attr("pivot"), sqref }), SHEET_ORDER)
      .add(kept?.node ?? ruleXml(draft, wanted, { dxfId, ...own }, id));
  }
  if (extendedList?.children.length === 0) extendedList.prune();
}
