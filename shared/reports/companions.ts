/**
 * Files that belong to a report. Their paths are derived from the report's own, so they are found wherever it is
 * opened.
 */
import { fileNameOf } from "../index.ts";

const hiddenBeside = (report: string, kind: string) => report.replace(/[^\\/]*$/, (name) => `.${name}.${kind}.json`);

export const provenancePathOf = (report: string) => hiddenBeside(report, "provenance");
export const citationsPathOf = (report: string) => hiddenBeside(report, "citations");

/** Tells whether a file was written for a report, and is none of the person's own. */
export const isReportRecord = (name: string) => /^\..+\.(md|markdown)\.(provenance|citations)\.json$/i.test(name);

export function inferencePagePath(report: string, inferenceId: string | number): string {
  const separator = report.at(-fileNameOf(report).length - 1) ?? "/";
  return `${report.replace(/\.[^.\\/]*$/, "")}_infer${separator}inference_${inferenceId}.html`;
}

interface InferenceReference {
  readonly inferenceId: string;
  readonly graphPath: string;
  readonly tabTitle: string;
}

/** The scheme of an address. A drive letter isn't one. */
const SCHEME = /^(?![a-z]:[\\/])[a-z][a-z\d+.-]*:/i;

export function parseInferenceReference(given: string): InferenceReference | undefined {
  const path = given.trim();
  const [, folder, inferenceId] = /^(.*_infer[\\/])inference_(\d+)\.html$/i.exec(path) ?? [];
  if (!inferenceId || SCHEME.test(path)) return undefined;
  return { inferenceId, graphPath: `${folder}inference_graphs.json`, tabTitle: `溯源推理${inferenceId}` };
}
