import { setImmediate as later } from "node:timers/promises";
import { expect, test } from "vitest";
import { MIB } from "../../../../shared/index.ts";
import { SlidesClipboard } from "./slides-clipboard.ts";

const [SLIDE, ELEMENTS] = ["application/x-quorvel-slides-slide", "application/x-quorvel-slides-elements"];

function slowSystemClipboard() {
  const system = {
    formats: {} as Readonly<Record<string, Uint8Array | string>>,
    read: async (type: string) => Buffer.from(system.formats[type] ?? ""),
    async write(formats: Readonly<Record<string, Uint8Array | string>>) {
      system.formats = await later(formats);
    },
  };
  return system;
}

test("a paste right after a copy uses the copy, but only in the same process and if the clipboard is unchanged", async () => {
  const system = slowSystemClipboard();
  const clipboard = new SlidesClipboard(system);
  clipboard.mark("elements");
  expect(await clipboard.content()).toEqual({ kind: "internal" });
  clipboard.mark("slide");
  expect(await clipboard.content()).toEqual({ kind: "slide" });
  expect(await new SlidesClipboard(system).content()).toEqual({ kind: "none" });

  const marker = String(system.formats[SLIDE]);
  const forgeries = [{ [ELEMENTS]: marker }, { [ELEMENTS]: marker.replace(":slide:", ":elements:") }];
  for (const formats of [...forgeries, { [SLIDE]: `${marker}:x` }, { [SLIDE]: `${marker.slice(0, -1)}!` }]) {
    system.formats = formats;
    expect(await clipboard.content()).toEqual({ kind: "none" });
  }
});

test("content from outside: a picture goes before text, but cells before their picture; blank text is nothing, and long text is refused", async () => {
  const system = slowSystemClipboard();
  const holding = (formats: Record<string, string>) =>
    new SlidesClipboard(Object.assign(system, { formats })).content();
  expect(await holding({ "text/plain": "a", "image/png": "b" })).toEqual({ kind: "image", png: Buffer.from("b") });
  const cells = { "text/plain": "a\tb", "text/html": "<table><tr><td>a", "image/png": "b" };
  expect(await holding(cells)).toEqual({ kind: "text", text: "a\tb" });
  expect(await holding({ "text/plain": " 甲\n" })).toEqual({ kind: "text", text: " 甲\n" });
  expect(await holding({ "text/plain": " \n" })).toEqual({ kind: "none" });
  await expect(holding({ "text/plain": "a".repeat(MIB + 1) })).rejects.toThrow("1 MiB");
});
