import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { contentOfSync, listZip } from "../ooxml/index.ts";
import { scratchFolder } from "../pptx-runtime/testing/scratch.ts";
import { blankWorkbook, openWorkbookFile } from "../xlsx-runtime/file/index.ts";
import { readManifestIdentity } from "./manifest.ts";
import { flipVisibilityOn } from "./task-pane.ts";
import { ADDIN, MANIFEST } from "./testing/manifest.ts";
import { injectTaskPaneAutoOpen } from "./workbook-injector.ts";
import { openWorkbookPackage, packWorkbook, writePart } from "./workbook-package.ts";

const PANES = "xl/webextensions/taskpanes.xml";
const PANES_RELS = "xl/webextensions/_rels/taskpanes.xml.rels";
const EXTENSION_REL = "http://schemas.microsoft.com/office/2011/relationships/webextension";

/** Creates a workbook with these parts. Undefined ones are left out. */
async function workbookWith(parts: Record<string, string | undefined> = {}): Promise<Uint8Array> {
  const workbook = openWorkbookPackage(await blankWorkbook());
  for (const [path, text] of Object.entries(parts))
    if (text === undefined) workbook.delete(path);
    else writePart(workbook, path, text);
  return packWorkbook(workbook);
}

const pane = (id: string, attributes = "") =>
  `<wetp:taskpane ${attributes}><wetp:webextensionref r:id="${id}"/></wetp:taskpane>`;
const panes = (...content: string[]) => `<wetp:taskpanes xmlns:wetp="t">${content.join("")}</wetp:taskpanes>`;
const relationships = (...links: string[]) => `<Relationships>${links.join("")}</Relationships>`;
const link = (id: string, target: string) => `<Relationship Target="${target}" Id="${id}" Type="${EXTENSION_REL}"/>`;
const extensionOf = (id: string) =>
  `<we:webextension id="{${id}}"><we:properties>设置</we:properties></we:webextension>`;

function scratch() {
  const folder = scratchFolder();
  const manifest = join(folder, "manifest.xml");
  writeFileSync(manifest, MANIFEST);
  const log: string[] = [];
  return {
    log,
    manifest,
    write(name: string, content: string | Uint8Array) {
      writeFileSync(join(folder, name), content);
      return join(folder, name);
    },
    inject: (...paths: string[]) => injectTaskPaneAutoOpen(paths, manifest, (line) => log.push(line)),
  };
}

/** The changed parts as text. */
function changes(before: Uint8Array, path: string): Record<string, string> {
  const earlier = listZip(before);
  const changed = [...listZip(readFileSync(path))].filter(([name, { data }]) => {
    const old = earlier.get(name)?.data;
    return !old || Buffer.compare(old, data) !== 0;
  });
  return Object.fromEntries(changed.map(([name, entry]) => [name, Buffer.from(contentOfSync(entry)).toString()]));
}

test("a workbook that never had the add-in opens its task pane, and is the same otherwise", async () => {
  const { write, inject, log } = scratch();
  const before = await workbookWith();
  const path = write("报表 (1).xlsm", before);
  expect(await inject(path)).toEqual({ injectedPaths: [path], skippedPaths: [] });
  const { "[Content_Types].xml": types, "_rels/.rels": packageRels, ...added } = changes(before, path);
  expect(types).toContain(
    `<Override PartName="/${PANES}" ContentType="application/vnd.ms-office.webextensiontaskpanes+xml"/>` +
      '<Override PartName="/xl/webextensions/webextension1.xml" ContentType="application/vnd.ms-office.webextension+xml"/></Types>',
  );
  expect(packageRels).toMatch(
    /webextensiontaskpanes" Target="\/xl\/webextensions\/taskpanes.xml" Id="RlumaroRoot"\/><\/R/,
  );
  expect(added).toMatchInlineSnapshot(`
    {
      "xl/webextensions/_rels/taskpanes.xml.rels": "<?xml version="1.0" encoding="utf-8"?><Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Type="http://schemas.microsoft.com/office/2011/relationships/webextension" Target="webextension1.xml" Id="rId1"/></Relationships>",
      "xl/webextensions/taskpanes.xml": "<?xml version="1.0" encoding="utf-8"?><wetp:taskpanes xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:wetp="http://schemas.microsoft.com/office/webextensions/taskpanes/2010/11"><wetp:taskpane dockstate="right" visibility="1" width="350" row="1"><wetp:webextensionref xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" r:id="rId1"/></wetp:taskpane></wetp:taskpanes>",
      "xl/webextensions/webextension1.xml": "<?xml version="1.0" encoding="utf-8"?><we:webextension xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:we="http://schemas.microsoft.com/office/webextensions/webextension/2010/11" id="{0F8FAD5B-D9CB-469F-a165-70867728950e}"><we:reference id="0F8FAD5B-D9CB-469F-a165-70867728950e" version="1.20.0.3" store="developer" storeType="Registry"/><we:alternateReferences/><we:properties></we:properties><we:bindings/><we:snapshot xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"/></we:webextension>",
    }
  `);
  await expect(openWorkbookFile(path)).resolves.toBeDefined();

  const { mtimeNs } = statSync(path, { bigint: true });
  expect((await inject(path)).injectedPaths).toEqual([path]);
  expect(statSync(path, { bigint: true }).mtimeNs).toBe(mtimeNs);
  expect(log).toEqual([
    `[office-addin] Task-pane auto-open injected: ${path}`,
    `[office-addin] Task-pane auto-open already enabled: ${path}`,
  ]);
});

test("another add-in's part and pane stay beside it", async () => {
  const { write, inject } = scratch();
  const others = {
    "xl/webextensions/webextension2.xml": extensionOf("another"),
    "xl/webextensions/webextension10.xml": extensionOf("third"),
    [PANES]: panes(pane("rId3", 'visibility="0"')),
    [PANES_RELS]: relationships(link("rId3", "webextension2.xml"), link("own", "webextension10.xml")),
  };
  const before = await workbookWith(others);
  const path = write("a.xlsx", before);
  await inject(path);
  const after = changes(before, path);
  expect(Object.keys(after).sort()).toEqual(
    ["[Content_Types].xml", "_rels/.rels", PANES, PANES_RELS, "xl/webextensions/webextension11.xml"].sort(),
  );
  expect(after[PANES]).toMatch(
    /visibility="0"><.*<wetp:taskpane dockstate.*r:id="rId4"\/><\/wetp:taskpane><\/wetp:taskpanes>$/,
  );
  expect(after[PANES_RELS]).toContain('Target="webextension11.xml" Id="rId4"/></Relationships>');
});

test("the add-in's own part keeps its settings, and gets a pane when it has none", async () => {
  const { write, inject } = scratch();
  const own = { "xl/webextensions/WebExtension7.xml": extensionOf(ADDIN.id) };
  const hidden = await workbookWith({
    ...own,
    [PANES]: panes(pane("rId1", 'visibility="0"'), pane("rId2", 'visibility="0" width="9"')),
    [PANES_RELS]: relationships(link("rId1", "other.xml"), link("rId2", "/xl/webextensions/webextension7.xml")),
  });
  const path = write("a.xltx", hidden);
  await inject(path);
  expect(changes(hidden, path)).toEqual({
    [PANES]: panes(pane("rId1", 'visibility="0"'), pane("rId2", 'visibility="1" width="9"')),
  });

  const withoutPane = await workbookWith(own);
  write("a.xltx", withoutPane);
  await inject(path);
  const after = changes(withoutPane, path);
  expect(Object.keys(after).filter((name) => /webextension\d/i.test(name))).toEqual([]);
  expect(after[PANES_RELS]).toContain('Target="WebExtension7.xml" Id="rId1"');
});

test.each([
  ["visibility is added", 'width="1"', 'visibility="1" width="1"'],
  ["it is visible", 'visibility="1"', 'visibility="1"'],
  ["its visibility is unknown", 'visibility="yes"', undefined],
])("a pane is shown: %s", (_, attributes, expected) => {
  const text = (own: string) => panes(pane("rId1"), pane("rId12", own));
  expect(flipVisibilityOn(text(attributes), "rId12")).toBe(expected && text(expected));
  expect(flipVisibilityOn(text(attributes), "rId2")).toBeUndefined();
});

test("what can't be edited is left as it is, and said", async () => {
  const { write, inject, log } = scratch();
  const sound = write("sound.xlsx", await workbookWith());
  const silent = ["https://example.com/a.xlsx", "/a/b.xlsb", "/a/b.XLS", "/a/b.xlam", "/a/b"];
  const broken = {
    "no types": [await workbookWith({ "[Content_Types].xml": undefined }), "workbook is missing [Content_Types].xml"],
    "no links": [await workbookWith({ "_rels/.rels": undefined }), "workbook is missing _rels/.rels"],
    "open end": [
      await workbookWith({ "[Content_Types].xml": "<Types>" }),
      "OPC part is missing expected closing tag </Types>",
    ],
    text: [Buffer.from("no workbook"), "zip: the file is not a ZIP archive"],
  } as const;
  const paths = Object.entries(broken).map(([name, [content]]) => write(`${name}.xlsx`, content));
  const skippedPaths = [...silent, ...paths];
  expect(await inject(...skippedPaths, sound)).toEqual({ injectedPaths: [sound], skippedPaths });
  expect(log.slice(0, -1)).toEqual(
    Object.values(broken).map(
      ([, reason], at) => `[office-addin] Task-pane injection skipped (${reason}): ${paths[at]}`,
    ),
  );
  expect(paths.map((path) => readFileSync(path))).toEqual(
    Object.values(broken).map(([content]) => Buffer.from(content)),
  );
});

test("a manifest says who the add-in is", async () => {
  expect(readManifestIdentity(MANIFEST)).toEqual(ADDIN);
  const { write, inject, manifest } = scratch();
  const before = await workbookWith();
  const path = write("a.xlsx", before);
  for (const [from, to, problem] of [
    [ADDIN.id, `{${ADDIN.id}}`, "Office add-in manifest has no valid Id"],
    [ADDIN.version, "1", "Office add-in manifest has no valid Version"],
  ] as const) {
    writeFileSync(manifest, MANIFEST.replace(from, to));
    await expect(inject(path)).rejects.toThrow(problem);
  }
  expect(changes(before, path)).toEqual({});
});
