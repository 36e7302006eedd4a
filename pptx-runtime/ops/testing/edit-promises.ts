/** Checks that must succeed for every transaction. Each returns one line for each violation. */

import { relsPathFor } from "../../../ooxml/index.ts";
import { isRecord } from "../../../shared/index.ts";
import { elementDurableId, elementSpid, type OpenedPptx, type SlideModel, slideDurableId } from "../../file/index.ts";
import { buildRenderSlide } from "../../render/index.ts";
import { comparePackages } from "../../testing/index.ts";
import { type OpRecord, opsStayOnTheirSlides, targetOf } from "../index.ts";

/** The ids that change whenever a file is parsed. */
const RUN_TIME_KEYS = ["id", "sourceId"];

/** The values that look the same as a missing value. */
const DEFAULTS: Readonly<Record<string, unknown>> = {
  align: "left",
  cap: "butt",
  center: { x: 0.5, y: 0.5 },
  presetGeometry: "rect",
};

/** A text box with a fill or an outline is read as a shape. */
function drawnValue(node: Record<string, unknown>, key: string): unknown {
  return key === "type" && node.type === "text" ? "shape" : (node[key] ?? DEFAULTS[key]);
}

/**
 * Compares the edited deck with its saved and reopened file: both must look the same. Slides in `known` were compared
 * before.
 */
export function unsavedLooks(edited: OpenedPptx, reopened: OpenedPptx, known: readonly SlideModel[] = []): string[] {
  const paths = ({ deck }: OpenedPptx) => deck.slides.map(({ path }) => path);
  const drawn = (slide: SlideModel | undefined, { deck }: OpenedPptx) =>
    slide && buildRenderSlide(slide, deck.size, { fitWidthPx: 1280, media: (path) => path });
  return [
    ...differences(paths(edited), paths(reopened), "slides"),
    ...edited.deck.slides.flatMap((slide, index) =>
      known.includes(slide)
        ? []
        : differences(drawn(slide, edited), drawn(reopened.deck.slides[index], reopened), slide.path),
    ),
  ];
}

function differences(shown: unknown, saved: unknown, path: string): string[] {
  if (Array.isArray(shown) && Array.isArray(saved)) {
    if (shown.length !== saved.length) return [`${path} shows ${shown.length} items and saves ${saved.length}`];
    return shown.flatMap((item, index) => differences(item, saved[index], `${path}[${index}]`));
  }
  if (isRecord(shown) && isRecord(saved)) {
    const keys = Object.keys({ ...shown, ...saved }).filter((key) => !RUN_TIME_KEYS.includes(key));
    return keys.flatMap((key) => differences(drawnValue(shown, key), drawnValue(saved, key), `${path}.${key}`));
  }
  const near = typeof shown === "number" && typeof saved === "number" && Math.abs(shown - saved) < 0.01;
  return near || shown === saved ? [] : [`${path} shows ${JSON.stringify(shown)} and saves ${JSON.stringify(saved)}`];
}

/** Finds unexpected changes: ops on slides must not change other slides, masters, layouts or themes. */
export function strayWrites(before: Uint8Array, after: Uint8Array, { deck }: OpenedPptx, ops: OpRecord[]): string[] {
  if (!opsStayOnTheirSlides(ops)) return [];
  const addressed = deck.slides.filter((slide) => ops.some((op) => targetOf(op).slide === slideDurableId(slide)));
  const own = addressed.flatMap(({ path }) => [path, relsPathFor(path)]);
  const { changed, removed } = comparePackages(before, after);
  return [...changed, ...removed]
    .filter((path) => /^ppt\/(slides|slideLayouts|slideMasters|theme)\//.test(path) && !own.includes(path))
    .map((path) => `${path} was rewritten`);
}

/**
 * Finds unstable ids: an element keeps its creation id, is saved with the id that it has in the model, and shares it
 * with no other element.
 */
export function unsteadyIds(before: OpenedPptx, edited: OpenedPptx, reopened: OpenedPptx): string[] {
  const ids = (slide: SlideModel | undefined) => slide?.elements.map(elementDurableId) ?? [];
  const repeats = (slide: SlideModel | undefined) => ids(slide).length - new Set(ids(slide)).size;
  return edited.deck.slides.flatMap((slide, index) => {
    const earlier = before.deck.slides.find(({ path }) => path === slide.path);
    const renamed = (earlier?.elements ?? []).filter((old) => {
      const id = elementDurableId(old);
      const same = slide.elements.find((now) => elementSpid(now) === elementSpid(old) && now.name === old.name);
      return same && /^e_[0-9a-f]{8}$/.test(id ?? "") && !ids(slide).includes(id);
    });
    return [
      ...differences(ids(slide), ids(reopened.deck.slides[index]), `${slide.path} ids`),
      ...(earlier && repeats(slide) > repeats(earlier) ? [`${slide.path} repeats an id`] : []),
      ...renamed.map(({ name }) => `${slide.path}: ${name} lost its id`),
    ];
  });
}
