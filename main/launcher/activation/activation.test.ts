import * as fs from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { parseActivationUri } from "../../base/index.ts";
import { folderWith } from "../../base/testing/folder-with.ts";
import { Activations } from "./dispatch.ts";
import { createEnvelope, type OpenDocumentActivation } from "./envelope.ts";
import { RelayFile } from "./relay-file.ts";
import { claimPptxActivations, enqueuePptxActivation, sweepPptxActivationSpool } from "./spool.ts";

const CALLBACK = "quorvel://oauth/callback?code=c&state=s";
const THREAD = "lumaro://notification?threadId=t";

function page() {
  const seen: string[] = [];
  const activations = new Activations({
    send: ({ type }) => void seen.push(type),
    loadRoute: async (route) => void seen.push(route),
    bringToFront: () => void seen.push("raised"),
    flashTaskbar() {},
  });
  return { seen, activations, follow: (uri: string) => activations.dispatchActivation(parseActivationUri(uri)) };
}

test("a callback waits for the frontend, and a repeated one within five seconds is ignored", () => {
  const { seen, activations, follow } = page();
  const clock = vi.spyOn(Date, "now").mockReturnValue(100_000);
  follow(CALLBACK);
  follow("quorvel://oauth/callback?code=incomplete");
  expect(seen).toEqual([]);
  activations.onFrontendLoaded();
  clock.mockReturnValue(104_999);
  follow(CALLBACK);
  expect(seen).toEqual(["login/callback?code=c&state=s"]);
  clock.mockReturnValue(105_000);
  follow(CALLBACK);
  expect(seen).toHaveLength(2);
});

test("an activation of a thread replaces a waiting one, and waits until the shown page listens", () => {
  const { seen, activations, follow } = page();
  follow(CALLBACK);
  follow(THREAD);
  activations.onRendererListenersReady();
  activations.onNavigation();
  activations.onFrontendLoaded();
  follow("lumaro://launch");
  expect(seen).toEqual(["raised"]);
  activations.onRendererListenersReady();
  activations.onRendererListenersReady();
  expect(seen).toEqual(["raised", "thread-activation"]);
});

test("a page that remains after a failed restart of the services gets activations again, but not one that is being replaced", () => {
  const { seen, activations, follow } = page();
  activations.onFrontendLoaded();
  activations.onRendererListenersReady();
  activations.onFrontendLost();
  follow(THREAD);
  expect(seen).toEqual([]);
  activations.onServicesHealthy();
  expect(seen).toEqual(["thread-activation"]);
  activations.onFrontendLost();
  activations.onNavigation();
  activations.onServicesHealthy();
  expect(activations.frontendReady).toBe(false);
});

test("an event that follows a reload waits for the new document's listeners, and is sent once", () => {
  const { seen, activations } = page();
  activations.onRendererListenersReady();
  activations.onNavigation();
  activations.onFrontendLoaded();
  activations.sendWhenListening({ type: "disk-low" });
  expect(seen).toEqual([]);
  activations.onRendererListenersReady();
  activations.onRendererListenersReady();
  expect(seen).toEqual(["disk-low"]);
});

test("on other systems than Windows, the relay file is private, and its content is only used once", () => {
  const paths = { temp: folderWith(), userData: folderWith() };
  const relay = new RelayFile("linux", paths);
  relay.write(`${CALLBACK}\n`);
  expect([fs.readdirSync(paths.temp), fs.readdirSync(paths.userData).length]).toEqual([[], 1]);
  expect([relay.take(), relay.take(), fs.readdirSync(paths.userData)]).toEqual([CALLBACK, undefined, []]);
});

const envelope = (changes: object = {}) => ({ ...createEnvelope(["/a/b.PPTX"]), ...changes }) as OpenDocumentActivation;
const kindsIn = (root: string) =>
  fs
    .readdirSync(root)
    .map((name) => name.split(".")[1])
    .sort();

test("an envelope is only passed on once, even if it is written several times", () => {
  const root = join(folderWith(), "spool");
  const request = envelope();
  enqueuePptxActivation(root, request);
  enqueuePptxActivation(root, request);
  const claims = claimPptxActivations(root);
  expect([claims.map(({ envelope }) => envelope), claimPptxActivations(root)]).toEqual([[request], []]);
  claims[0]?.finish();
  enqueuePptxActivation(root, request);
  expect([claimPptxActivations(root), kindsIn(root)]).toEqual([[], ["done", "ready"]]);
  sweepPptxActivationSpool(root, Date.now() + 700_000);
  expect(kindsIn(root)).toEqual(["done"]);
});

test.each([
  [{ paths: Array(17).fill("a.pptx") }, "INVALID"],
  [{ paths: ["a.exe"] }, "INVALID"],
  [{ id: "../../escape" }, "INVALID"],
  [{ source: "cli" }, "INVALID"],
  [{ createdAt: Date.now() - 700_000 }, "INVALID"],
  [{ paths: Array(5).fill(`${"a".repeat(16_000)}.pptx`) }, "TOO_LARGE"],
])("unsound envelope %# is refused", (changes, code) => {
  expect(() => enqueuePptxActivation(folderWith(), envelope(changes))).toThrow(`PPTX_ACTIVATION_${code}`);
});

test("the spool has a maximum size, moves forged files away, and doesn't follow links", () => {
  const [forged, linked] = [envelope(), envelope()];
  const outside = folderWith({ "linked.json": JSON.stringify(linked) });
  const root = folderWith({ [`${forged.id}.ready`]: JSON.stringify(envelope()) });
  fs.linkSync(join(outside, "linked.json"), join(root, `${linked.id}.ready`));
  expect([claimPptxActivations(root), kindsIn(root)]).toEqual([[], ["quarantine", "ready"]]);

  for (let count = 0; count < 128; count++) fs.writeFileSync(join(root, `${count}.claimed`), "");
  expect(() => enqueuePptxActivation(root, envelope())).toThrow("PPTX_ACTIVATION_SPOOL_FULL");
  fs.symlinkSync(root, join(outside, "link"), "junction");
  expect(() => claimPptxActivations(join(outside, "link"))).toThrow("PPTX_ACTIVATION_SPOOL_UNSAFE");
});
