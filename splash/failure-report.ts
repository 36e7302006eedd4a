/** A failure's message in its parts, so that what to do isn't lost beside the technical details. */

export interface FailureReport {
  readonly summary: string;
  /** The labels keep their colons. */
  readonly facts: readonly (readonly [label: string, text: string])[];
  readonly details: string;
}

const DETAILS_HEADING = "\n详细信息：\n";
const FACT = /^(错误码：|可能原因：|建议：|诊断：)(.*)$/gm;

/** The message is also written for a plain box, so it begins with the heading that the page has already. */
export function readFailureReport(message: string, heading: string): FailureReport {
  const [head = "", ...details] = message.split(DETAILS_HEADING);
  return {
    summary: head.replace(FACT, "").replace(`${heading}\n`, "").trim(),
    facts: [...head.matchAll(FACT)].map(([, label = "", text = ""]) => [label, text]),
    details: details.join(DETAILS_HEADING),
  };
}
