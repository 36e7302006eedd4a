import { CodedError } from "../../../shared/index.ts";

/** A chart can't be written, or one of its texts can't be edited. The message is for the agent that asked. */
export class ChartError extends CodedError<
  "CHART_SPEC_INVALID" | "CHART_MALFORMED" | "CHART_TEXT_REFUSED" | "CHART_WORKBOOK_REFUSED"
> {}
