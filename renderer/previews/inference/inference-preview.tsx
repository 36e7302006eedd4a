import { useCallback } from "react";
import { parseInferenceGraphs, parseInferenceReference } from "../../../shared/reports/index.ts";
import { PreviewFrame, PreviewLoading } from "../frame.tsx";
import { usePreviewHost } from "../host.ts";
import { HtmlPreview } from "../html/html-preview.tsx";
import { useLoaded } from "../reading.ts";
import type { PreviewProps, PreviewSource } from "../source.ts";
import { GraphView } from "./graph-view.tsx";
import { layoutInferenceGraph } from "./layout.ts";

function useInferenceGraph(source: PreviewSource) {
  const { call } = usePreviewHost();
  return useLoaded(
    useCallback(
      async (signal) => {
        const reference = parseInferenceReference(source.path);
        if (!reference) return undefined;
        const body = { path: reference.graphPath, projectPath: source.projectPath };
        const outcome = parseInferenceGraphs(
          (await call("readText", { body }, { signal })).content,
          reference.inferenceId,
        );
        return outcome.ok ? { graph: outcome.graph, layout: layoutInferenceGraph(outcome.graph) } : undefined;
      },
      [call, source],
    ),
  );
}

/** Shows the page of an inference as a graph. If the graph is missing or invalid, the page itself is shown. */
export function InferencePreview({ source }: PreviewProps) {
  const state = useInferenceGraph(source);
  if (state.status === "loading") {
    return (
      <PreviewFrame>
        <PreviewLoading />
      </PreviewFrame>
    );
  }
  return state.status === "ok" && state.value ? <GraphView {...state.value} /> : <HtmlPreview source={source} />;
}
