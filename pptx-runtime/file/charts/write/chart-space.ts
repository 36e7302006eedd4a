/** Builds the XML of a new chart part. */

import { CHART_NS, DRAWING_NS, RELATIONSHIP_NS, XML_DECLARATION, xmlTag } from "../../../../ooxml/index.ts";
import { familySlots, slotsXml, solidFillXml } from "../../patch/index.ts";
import { ChartError } from "../errors.ts";
import { chartTag, settingsXml, textDefaultsXml, textLookXml, titleXml } from "./fragments.ts";
import { NEW_CHART_KINDS, type NewChartContent, type NewChartKind } from "./new-chart.ts";
import { plotsXml } from "./plots.ts";

const NAMESPACES = { "xmlns:c": CHART_NS, "xmlns:a": DRAWING_NS, "xmlns:r": RELATIONSHIP_NS };

const VIEWS_3D: Partial<Record<NewChartKind, Record<string, number>>> = {
  pie3D: { rotX: 30, rotY: 0, rAngAx: 0, perspective: 30 },
  bar3D: { rotX: 15, rotY: 20, rAngAx: 1, perspective: 30 },
};

/**
 * Builds the XML. Throws for an unknown kind or an invalid colour. The part is only complete once `attachChartWorkbook`
 * has linked it.
 */
export function buildChartSpaceXml(chart: NewChartContent): string {
  if (!NEW_CHART_KINDS.includes(chart.kind)) {
    throw new ChartError(
      "CHART_SPEC_INVALID",
      `buildChartSpaceXml: unsupported chart kind "${chart.kind}" (supported: ${NEW_CHART_KINDS.join(", ")})`,
    );
  }
  const view = VIEWS_3D[chart.kind];
  const legendPos = chart.legendPos ?? "b";
  const content = chartTag(
    "chart",
    titleXml(chart.title, false, chart.titleLook),
    settingsXml({ autoTitleDeleted: chart.title ? 0 : 1 }),
    view ? chartTag("view3D", settingsXml(view)) : "",
    chartTag("plotArea", chartTag("layout"), plotsXml(chart)),
    legendPos === "none"
      ? ""
      : chartTag("legend", settingsXml({ legendPos, overlay: 0 }), textLookXml(chart.legendLook)),
    settingsXml({ plotVisOnly: 1, dispBlanksAs: "gap" }),
  );
  return `${XML_DECLARATION.trimEnd()}\n${xmlTag("c:chartSpace", NAMESPACES, content + chartTextXml(chart))}`;
}

/** The size, colour and typefaces of all of the chart's text. */
function chartTextXml({ textSize, textColor, textFont, textEaFont }: NewChartContent): string {
  const [font, ea] = [textFont, textEaFont].map((typeface) => typeface?.trim().replace(/[<>&"]/g, ""));
  const slots = slotsXml({ ...(font ? familySlots(font) : {}), ...(ea ? { ea } : {}) });
  const style = (textColor ? solidFillXml(textColor) : "") + slots;
  return style || textSize ? textDefaultsXml(style, textSize) : "";
}
