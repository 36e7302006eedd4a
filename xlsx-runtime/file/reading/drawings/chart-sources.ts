/** Finds the elements of a chart that refer to cells, for reading and for changing them. */
interface Markup<Self> {
  readonly name: string;
  readonly children: readonly Self[];
}

const OF_ITS_POINTS = new Set(["tx", "cat", "val", "xVal", "yVal"]);

/** The elements that refer to cells, or contain literal values instead. */
function sourcesIn<Element extends Markup<Element>>(elements: readonly Element[]): Element[] {
  return elements.flatMap((element) =>
    element.name === "numLit" || element.children.some(({ name }) => name === "f")
      ? [element]
      : sourcesIn(element.children),
  );
}

/**
 * The further sources of a series, in addition to its name, categories and values: sizes of bubbles, custom error bars
 * and labels.
 */
export function furtherSources<Element extends Markup<Element>>(series: Element): Element[] {
  return sourcesIn(series.children.filter(({ name }) => !OF_ITS_POINTS.has(name)));
}

/**
 * The further sources of a chart, in addition to its title and series: titles of axes, and series that are hidden by a
 * filter.
 */
export function furtherSourcesOfChart<Element extends Markup<Element>>(chart: Element): Element[] {
  const area = chart.children.find(({ name }) => name === "plotArea")?.children ?? [];
  return sourcesIn(area.flatMap(({ children }) => children.filter(({ name }) => name !== "ser")));
}
