import { expect, test } from "vitest";
import { readAgreementAccepted, readAgreementRecords } from "./agreement-answer.ts";

const own = { type: "quorvel", agree_declaration: true };
const other = { privacy_statement: "Some other service", agree_declaration: 0 };

test.each<[answer: unknown, records: unknown[], accepted: boolean | undefined]>([
  [{ data: { agreement_list: [other, own, "?"] } }, [other, own], true],
  [{ agreement_list: [], result: [other] }, [other], false],
  [
    { payload: { ...other, agree_declaration: "unread", agreed: "true" } },
    [expect.objectContaining({ agreed: "true" })],
    true,
  ],
  [[other, { privacy_statement: "Quorvel", accepted: true }], [other, expect.anything()], true],
  [{ data: {}, agreement: own }, [], true],
  [[], [], undefined],
  ["yes", [], undefined],
])("the agreements of %j, and whether they are accepted", (answer, records, accepted) => {
  expect(readAgreementRecords(answer)).toEqual(records);
  expect(readAgreementAccepted(answer)).toBe(accepted);
});
