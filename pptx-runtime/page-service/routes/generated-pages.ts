/** Inserts the pages that the AI panel has generated. Each is a presentation with a single slide. */
import { errorMessage } from "../../../shared/index.ts";
import type { SlidesArgs } from "../../contract/index.ts";
import type { MergeSlideSource } from "../../file/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { Routes } from "../call.ts";
import { allSlides, metricsOf, mutate, runNativeCapabilityOperation } from "../document.ts";
import { slideOp } from "../edit-ops.ts";
import { invalidArgument, labelOf, unavailable } from "../errors.ts";
import { failureOf, fittedToWire, reported } from "../transactions.ts";

const MAX_PAGES = 256;

type Mode = NonNullable<SlidesArgs<"landGeneratedPages">[2]>;

interface Insertion {
  readonly mode: Mode;
  readonly at: number | undefined;
  /** The number of slides before the pages are inserted. */
  readonly slideCount: number;
}

function problemOf({ mode, at, slideCount }: Insertion, pageCount: number): string | undefined {
  if (mode === "replace" || mode === "append") return undefined;
  const last = mode === "insert_at" ? slideCount : slideCount - 1;
  if (at === undefined || at > last) return "generated-page target index is out of range";
  return pageCount === 1 ? undefined : `${mode} requires exactly one generated page`;
}

function insertingOps({ mode, at, slideCount }: Insertion, sources: readonly MergeSlideSource[]): OpRecord[] {
  const place = { replace: {}, append: {}, insert_at: { at }, replace_at: { at, replace: true } }[mode];
  const inserts = sources.map((source) => ({ op: "insertSlidePptx", source, ...place }));
  const removals = Array.from({ length: mode === "replace" ? slideCount : 0 }, () => slideOp("deleteSlide", 0));
  return [...inserts, ...removals];
}

function insertedPosition(mode: Mode, index: number) {
  return {
    replace: {},
    append: { appendedFrom: index },
    insert_at: { insertedIndex: index },
    replace_at: { replacedIndex: index },
  }[mode];
}

export const GENERATED_PAGE_ROUTES = {
  landGeneratedPages: (call, ...[markers, _fitWidth, mode = "replace", at]) =>
    runNativeCapabilityOperation(call, async () => {
      const { workspace, platform, accessToken, method, context } = call;
      if (!context || !platform?.readGeneratedPages) {
        throw unavailable(method, `${labelOf(method)} requires the native generated-page broker`);
      }
      if (markers.length > MAX_PAGES) throw invalidArgument(method, "pageMarkers must contain 1..256 opaque markers");
      const landing = { mode, at, slideCount: call.shown.slideIds.length };
      const problem = problemOf(landing, markers.length);
      if (problem) return { error: problem };

      let files: readonly Uint8Array[];
      try {
        files = await platform.readGeneratedPages(accessToken, markers, context);
      } catch (error) {
        return { error: fittedToWire(errorMessage(error)) };
      }
      const sources = await Promise.all(files.map((bytes) => workspace.prepareGeneratedPage(accessToken, bytes)));
      if (!sources.every((source) => source !== null)) return { error: "generated page could not be parsed" };

      const { transaction } = await mutate(call, insertingOps(landing, sources));
      if (!transaction.applied) return failureOf(transaction, "generated pages were rejected");
      const { cx, cy } = metricsOf(call).sizeEmu;
      const index = Number(reported(transaction.records?.[0], "index"));
      const path = platform.currentDocumentPath?.(context) ?? "";
      return { path, slides: allSlides(call), size: { cx, cy }, ...insertedPosition(mode, index) };
    }),
} satisfies Partial<Routes>;
