/** Reads an account service's answer about accepted agreements, which can have several forms. */
import { isRecord } from "../../../shared/index.ts";

type Fields = Readonly<Record<string, unknown>>;

const FLAG_FIELDS = ["agree_declaration", "agreed", "accepted", "is_agreed"];
const YES: readonly unknown[] = [true, 1, "1", "true"];
const NO: readonly unknown[] = [false, 0, "0", "false"];

const recordsIn = (list: readonly unknown[]): Fields[] => list.filter(isRecord);
const statementOf = ({ privacy_statement: statement }: Fields) => (typeof statement === "string" ? statement : "");

export function readAgreementRecords(answer: unknown): Fields[] {
  if (Array.isArray(answer)) return recordsIn(answer);
  if (!isRecord(answer)) return [];
  const listed = Array.isArray(answer.agreement_list) ? recordsIn(answer.agreement_list) : [];
  if (listed.length > 0) return listed;
  const within = [answer.data, answer.result, answer.payload].map(readAgreementRecords);
  return within.find((records) => records.length > 0) ?? (statementOf(answer) ? [answer] : []);
}

/**
 * Whether the person has accepted the agreement. Undefined if the answer doesn't say. If it lists several agreements,
 * this program's own counts.
 */
export function readAgreementAccepted(answer: unknown): boolean | undefined {
  if (Array.isArray(answer)) {
    const records = recordsIn(answer);
    const own =
      records.find(({ type }) => type === "quorvel") ??
      records.find((record) => /智能体平台/.test(statementOf(record))) ??
      records.find((record) => /quorvel/i.test(statementOf(record)));
    return readAgreementAccepted(own ?? records[0]);
  }
  if (!isRecord(answer)) return undefined;
  const said = FLAG_FIELDS.map((field) => answer[field]).find((value) => YES.includes(value) || NO.includes(value));
  if (said !== undefined) return YES.includes(said);
  const { agreement_list, data, result, agreement, payload } = answer;
  return [agreement_list, data, result, agreement, payload]
    .map(readAgreementAccepted)
    .find((accepted) => accepted !== undefined);
}
