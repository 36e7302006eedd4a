import type { RequestListener } from "node:http";
import { expect, test } from "vitest";
import { downloadFromPublicHost, isBlockedRemoteAddress } from "../index.ts";
import { PUBLIC_ADDRESS, pretendInternet } from "./testing/pretend-internet.ts";

const RULES = { maxBytes: 10, maxRedirects: 2, timeoutMs: 10_000 };
const HOSTS = { "mixed.example": [PUBLIC_ADDRESS, "10.0.0.5"], "nowhere.example": [] };

const serve: RequestListener = ({ url = "", headers }, response) => {
  const [, route, argument = ""] = url.split("/");
  if (route === "hops" && argument !== "0") response.writeHead(302, { location: `${Number(argument) - 1}` }).end();
  else if (route === "to") response.writeHead(301, { location: decodeURIComponent(argument) }).end();
  else if (route === "declared") response.writeHead(200, { "content-length": 11 }).write("x");
  else if (route === "streamed") response.write("x".repeat(11));
  else if (route === "stalls") response.write("x");
  else if (route === "drips") {
    let left = 6;
    const drip = setInterval(() => (left-- > 0 ? response.write("x") : response.end()), 500);
    response.on("finish", () => clearInterval(drip));
  } else if (route === "missing") response.writeHead(404).end();
  else response.writeHead(200, { "content-type": "Image/PNG; name=a" }).end(headers.host?.slice(0, 10));
};

test("only public addresses pass", () => {
  const blocked = ["100.64.0.1", "172.31.0.1", "192.0.2.1", "255.255.255.255", "::", "::1", "::FFFF:127.0.0.1"];
  blocked.push("::ffff:a00:1", "64:ff9b::a00:1", "64:ff9b::", "fec0::1", "fe80::1%eth0", "example.org", "");
  const PUBLIC = ["8.8.8.8", "172.32.0.1", "::ffff:8.8.8.8", "64:ff9b::808:808", "2606:4700::1111"];
  expect(blocked.filter((address) => !isBlockedRemoteAddress(address))).toEqual([]);
  expect(PUBLIC.filter(isBlockedRemoteAddress)).toEqual([]);
});

test("a download follows its redirects to the vetted address, under the host's name", async () => {
  const { network, requests } = await pretendInternet(serve);
  const { bytes, mediaType, url } = await downloadFromPublicHost("https://ab.example/hops/2", { ...RULES, network });
  expect([bytes.toString(), mediaType, url.pathname]).toEqual(["ab.example", "image/png", "/hops/0"]);
  expect(requests).toEqual([2, 1, 0].map((hop) => `${PUBLIC_ADDRESS} https://ab.example/hops/${hop}`));
});

test.each([
  ["ftp://a.example/", "SCHEME_REFUSED", 0],
  ["http://me:secret@a.example/", "CREDENTIALS_REFUSED", 0],
  ["http://LOCALHOST.:8080/", "HOST_NOT_PUBLIC", 0],
  ["http://printer.local/", "HOST_NOT_PUBLIC", 0],
  ["http://[::ffff:127.0.0.1]/", "HOST_NOT_PUBLIC", 0],
  ["http://2130706433/", "HOST_NOT_PUBLIC", 0],
  ["http://mixed.example/", "HOST_NOT_PUBLIC", 0],
  ["http://nowhere.example/", "HOST_NOT_PUBLIC", 0],
  [`http://a.example/to/${encodeURIComponent("http://192.168.1.1/")}`, "HOST_NOT_PUBLIC", 1],
  [`http://a.example/to/${encodeURIComponent("file:///etc/passwd")}`, "SCHEME_REFUSED", 1],
  ["http://a.example/hops/3", "REDIRECT_REFUSED", 3],
  ["http://a.example/missing", "BAD_STATUS", 1],
  ["http://a.example/declared", "TOO_LARGE", 1],
  ["http://a.example/streamed", "TOO_LARGE", 1],
])("%s is refused as %s", async (url, code, requestCount) => {
  const { network, requests } = await pretendInternet(serve, HOSTS);
  await expect(downloadFromPublicHost(url, { ...RULES, network })).rejects.toMatchObject({ code });
  expect(requests).toHaveLength(requestCount);
});

test("a body that never ends fails at the time limit", async () => {
  const { network } = await pretendInternet(serve);
  const download = downloadFromPublicHost("http://a.example/stalls", { ...RULES, timeoutMs: 50, network });
  await expect(download).rejects.toThrow(/aborted/);
});

test("with only an idle limit, a slow download succeeds, and one that stops fails", async () => {
  const { network } = await pretendInternet(serve);
  const rules = { ...RULES, timeoutMs: 2500, isIdleLimit: true, network };
  const { bytes } = await downloadFromPublicHost("http://a.example/drips", rules);
  expect(bytes.length).toBeGreaterThan(2);
  await expect(downloadFromPublicHost("http://a.example/stalls", { ...rules, timeoutMs: 50 })).rejects.toThrow(
    /aborted/,
  );
});
