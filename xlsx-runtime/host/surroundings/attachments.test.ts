import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AddedWorkbookAttachments } from "../../../shared/workbook/index.ts";
import { testEngine } from "../testing/engine.ts";

test("a view can only read files that were attached in it", async () => {
  const engine = testEngine();
  const [view, other] = [engine.openView(), engine.openView()];
  const path = join(engine.folder, "notes.txt");
  writeFileSync(path, "预算说明");
  engine.script.paths.push(path);
  const { accepted } = await view.ask<AddedWorkbookAttachments>("pickAttachments");
  const handle = accepted[0]?.path;
  expect(await view.ask("readAttachment", handle, 2, 10)).toMatchObject({ ok: true, text: "说明" });
  expect(await view.ask("readAttachment", path, 0, 10)).toMatchObject({ ok: false });
  expect(await other.ask("readAttachment", handle, 0, 10)).toMatchObject({ ok: false });
  const png = Buffer.from("89504e470d0a1a0a", "hex");
  const pasted = await view.ask<AddedWorkbookAttachments>("addPastedImage", Uint8Array.from(png).buffer, "png");
  expect(pasted.accepted).toMatchObject([{ ext: "png", sizeBytes: 8 }]);
  expect(await view.ask("pickAttachments")).toEqual({ accepted: [], rejected: [] });
});
