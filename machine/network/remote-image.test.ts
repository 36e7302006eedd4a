import { expect, test } from "vitest";
import { fetchRemoteImageBytes } from "../index.ts";
import { pretendInternet } from "./testing/pretend-internet.ts";

/** The status, the headers and the body for each path. */
const ANSWERS: Record<string, [number, Record<string, string>, string]> = {
  "/photo": [200, { "Content-Type": "Image/JPEG; name=a" }, "bytes"],
  "/drawing": [200, { "Content-Type": "image/svg+xml" }, "<svg/>"],
  "/film": [200, { "Content-Type": "video/mp4", "Content-Length": String(2 ** 30) }, "x"],
  "/empty": [200, { "Content-Type": "image/png" }, ""],
  "/huge": [200, { "Content-Type": "image/png", "Content-Length": String(2 ** 25 + 1) }, "x"],
  "/inward": [302, { Location: "https://192.168.1.1/photo" }, ""],
  "/onward": [302, { Location: "https://notservice.example/photo" }, ""],
};

test("only pictures of public hosts are loaded, and only the AI service's own hosts get the service as the referrer", async () => {
  const referrers: unknown[] = [];
  const { network } = await pretendInternet(({ url = "", headers }, response) => {
    const [status, fields, body] = ANSWERS[url] ?? [404, {}, ""];
    referrers.push(headers.referer);
    response.writeHead(status, fields).end(body);
  });
  const options = { network, serviceOrigin: "https://www.service.example" };
  const fetch = (path: string) => fetchRemoteImageBytes(`https://cdn.service.example${path}`, options);

  expect(await fetch("/onward")).toEqual({ bytes: Buffer.from("bytes"), ext: "jpg" });
  expect(referrers).toEqual(["https://www.service.example/", undefined]);
  for (const path of ["/drawing", "/film", "/inward", "/absent", ":no-port"]) expect(await fetch(path)).toBeNull();
  await expect(fetch("/empty")).rejects.toThrow("Remote image is empty");
  await expect(fetch("/huge")).rejects.toThrow("32 MiB");
});
