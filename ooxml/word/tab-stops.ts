/** The tab stops of a paragraph. */
import type { XmlElement } from "../xml/index.ts";
import type { WordFile } from "./word-file.ts";

export interface TabStop {
  readonly at: number;
  readonly side: "left" | "center" | "right";
  readonly hasLeader: boolean;
}

export function hasTab(element: XmlElement): boolean {
  return element.name === "w:tab" || (element.name !== "w:pPr" && element.children.some(hasTab));
}

const SIDES: Readonly<Record<string, TabStop["side"]>> = { right: "right", end: "right", center: "center" };

/** The tab stops in points from the left. Each style can remove those of the styles below it. */
export function tabStops({ styles }: WordFile, properties: XmlElement | undefined): TabStop[] {
  const stops = new Map<number, TabStop | undefined>();
  for (const layer of styles.paragraphLayers(properties)) {
    for (const tab of layer.child("w:tabs")?.all("w:tab") ?? []) {
      const at = (tab.int("w:pos") ?? 0) / 20;
      const side = SIDES[tab.attr("w:val") ?? ""] ?? "left";
      const leader = tab.attr("w:leader");
      const stop = { at, side, hasLeader: leader !== undefined && leader !== "none" };
      if (!stops.has(at)) stops.set(at, tab.attr("w:val") === "clear" ? undefined : stop);
    }
  }
  return [...stops.values()].filter((stop) => stop !== undefined).sort((one, other) => one.at - other.at);
}
