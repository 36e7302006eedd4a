import { expect, test } from "vitest";
import { pretendInternet } from "../../../../machine/network/testing/pretend-internet.ts";
import { PinnedAiNetworkEgress } from "../index.ts";

async function egress() {
  const { network } = await pretendInternet(
    ({ url, headers }, response) => {
      const location = { "/away": "https://b.example/", "/plain": "http://b.example/", "/loop": "/loop" }[url ?? ""];
      if (location) response.writeHead(302, { location }).end();
      else if (url === "/large") response.write("x".repeat(99));
      else if (url !== "/silent") response.end(`${headers["x-api-key"]} ${headers.accept}`);
    },
    { "mixed.example": ["93.184.216.34", "10.0.0.1"] },
  );
  return new PinnedAiNetworkEgress(network);
}

test.each([
  ["https://me:pw@a.example/", "credential-free HTTPS"],
  ["https://a.example/plain", "credential-free HTTPS"],
  ["https://printer.local/", "not a public host"],
  ["https://[::1]/", "blocked address"],
  ["https://mixed.example/", "blocked address"],
  ["https://a.example/loop", "redirect limit exceeded"],
  ["https://a.example/large", "exceeds 50 bytes"],
  ["https://a.example/silent", "timed out"],
])("%s is refused", async (url, reason) => {
  const response = (await egress()).request({
    url,
    maxResponseBytes: 50,
    timeoutMs: url.endsWith("silent") ? 20 : 60_000,
  });
  await expect(response.then((answer) => answer.text())).rejects.toThrow(reason);
});

test("a key does not follow a redirect to another origin", async () => {
  const init = { headers: { "X-Api-Key": "key", Accept: "a/b" } };
  expect(await (await (await egress()).request({ url: "https://a.example/away", init })).text()).toBe("undefined a/b");
});
