/**
 * Every copy of a template page contains the template's marker text. These ops delete it on all pages but one, which
 * gets a copy of it if it has none.
 */
import { compact } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { ElementState } from "../../workspace/index.ts";
import { textBoxOp } from "../blocks/region-ops.ts";
import type { PageElements } from "../text/display-text.ts";
import { sourceText } from "../text/source-runs.ts";

export function buildStripMarkerOps(pages: readonly PageElements[], marker: string, keptIndex = 0): OpRecord[] {
  const markers = pages.map(({ elements }) =>
    elements.filter(({ paragraphs }) => paragraphs && sourceText(paragraphs).trim() === marker),
  );
  // An element in a group can't be deleted by itself, and trying to do so would fail the whole transaction.
  const strays = markers.flatMap((elements, slide) =>
    slide === keptIndex ? [] : elements.filter(({ groupId }) => !groupId).map((element) => ({ slide, element })),
  );
  const [first] = strays;
  return [
    ...(first && markers[keptIndex]?.length === 0 ? [copyOp(keptIndex, first.element)] : []),
    ...strays.map(({ slide, element }) => ({ op: "deleteElement", target: { slide, el: element.id } })),
  ];
}

function copyOp(slideIndex: number, { transform, paragraphs = [] }: ElementState): OpRecord {
  const plain = paragraphs.map(({ align, runs }) =>
    compact({ align, runs: runs.map(({ text, fontSize, color, bold }) => compact({ text, fontSize, color, bold })) }),
  );
  return textBoxOp(slideIndex, { ...transform.offset }, plain);
}
