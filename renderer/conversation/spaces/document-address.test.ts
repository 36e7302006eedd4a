import { afterEach, expect, test } from "vitest";
import { LOCAL_POLICY } from "../../../shared/conversation/index.ts";
import { useDistributionPolicy } from "../backend-access/index.ts";
import { isCloudDocument, withoutTicket } from "./document-address.ts";

function edition(cloudDocuments: boolean) {
  const features = cloudDocuments ? (["cloudDocuments"] as const) : [];
  useDistributionPolicy.setState({
    policy: { ...LOCAL_POLICY, features: [...features], documentsUrl: "https://Docs.example.com/in" },
  });
}

afterEach(() => useDistributionPolicy.setState({ policy: LOCAL_POLICY }));

test.each([
  ["https://docs.example.com/d/7", true],
  ["https://TEAM.docs.example.com/", true],
  ["https://mydocs.example.com/", false],
  ["http://docs.example.com/", false],
  ["docs.example.com", false],
])("whether %s is a cloud document: %s", (link, isDocument) => {
  edition(true);
  expect(isCloudDocument(link)).toBe(isDocument);
  edition(false);
  expect(isCloudDocument(link)).toBe(false);
});

test("addresses are passed on without the ticket", () => {
  expect(withoutTicket("https://docs.example.com/d/7?ticket=t1&page=2")).toBe("https://docs.example.com/d/7?page=2");
});
