import { describe, expect, it } from "vitest";
import {
  addContentTypeOverride,
  appendRel,
  appendRelationship,
  CONTENT_TYPES_PATH,
  defaultContentType,
  ensureDefaultContentType,
  freePath,
  overrideContentType,
  PartMap,
  relativeTarget,
  resolveTarget,
  sourcePartForRels,
  stripRelationships,
} from "../../../ooxml/index.ts";
import { relsXml } from "../../testing/index.ts";
import { model3dRefs, newMediaPart, nextSlidePath, PackageArchive } from "./index.ts";

function archiveOf(parts: Record<string, string>): PackageArchive {
  const archive = new PackageArchive(new PartMap(), "");
  for (const [path, text] of Object.entries(parts)) archive.writeText(path, text);
  return archive;
}

const link = { type: "t", target: "a" };
const withIds = (...ids: string[]) => relsXml(ids.map((id) => ({ id, ...link })));

describe("relationships", () => {
  it.each([
    [withIds("rId2", "rId7", "rId3", "rId9a"), "rId8"],
    [withIds("Rel1", "x"), "rId1"],
    ["<Relationships><Relationship Id='rId4'/></Relationships>", "rId5"],
    ["<Relationships/>", "rId1"],
    [undefined, "rId1"],
  ])("takes a free id in %s", (xml, expected) => {
    const { rid, xml: added } = appendRelationship(xml, link);
    expect(rid).toBe(expected);
    expect(added).toContain(`<Relationship Id="${expected}" Type="t" Target="a"/></Relationships>`);
  });

  it("writes targets literally, and creates the part", () => {
    const archive = archiveOf({});
    const target = `https://example.com/?a=$&b="<$'>"`;
    expect(appendRel(archive, "ppt/a.xml", { type: "t", target, external: true })).toBe("rId1");
    expect([link, link].map((rel) => appendRel(archive, "ppt/a.xml", rel))).toEqual(["rId2", "rId3"]);
    expect(archive.readRels("ppt/a.xml").get("rId1")).toMatchObject({ target, targetMode: "External" });
  });

  it("removes exactly the given entries, in any notation", () => {
    const kept = ' <Relationship Id="bb"/>';
    const xml = `<Relationships Id="b"> <Relationship Target="x>y" Id = 'b'/><Relationship Id="a"></Relationship>${kept}</Relationships>`;
    expect(stripRelationships(xml, new Set(["a", "b"]))).toBe(`<Relationships Id="b"> ${kept}</Relationships>`);
  });
});

describe("content types", () => {
  const entries = '<Default ContentType="image/png" Extension="PNG"/><Override ContentType="old" PartName="/a.xml"/>';

  it("registers nothing twice, even in another notation", () => {
    const archive = archiveOf({ [CONTENT_TYPES_PATH]: `<Types>${entries}</Types>` });
    const before = archive.readBytes(CONTENT_TYPES_PATH);
    ensureDefaultContentType(archive, "png", "other");
    addContentTypeOverride(archive, "a.xml", "other");
    expect(archive.readBytes(CONTENT_TYPES_PATH)).toBe(before);
    expect([defaultContentType(archive, "Png"), overrideContentType(archive, "a.xml")]).toEqual(["image/png", "old"]);
  });

  it("adds entries inside the root", () => {
    const archive = archiveOf({ [CONTENT_TYPES_PATH]: '<?xml version="1.0"?><Types/>' });
    addContentTypeOverride(archive, "$&.xml", "b");
    ensureDefaultContentType(archive, "gif", "c", "first");
    expect(archive.readText(CONTENT_TYPES_PATH)).toBe(
      '<?xml version="1.0"?><Types><Default Extension="gif" ContentType="c"/><Override PartName="/$&amp;.xml" ContentType="b"/></Types>',
    );
  });
});

describe("paths", () => {
  it("names new parts", () => {
    const archive = archiveOf({ "ppt/media/media8.mp4": "", "ppt/media/image2.png": "", "ppt/slides/slide3.xml": "" });
    expect(freePath(archive, "ppt/media/image2.png")).toBe("ppt/media/image1.png");
    expect(freePath(archive, "a.b/book")).toBe("a.b/book1");
    expect(nextSlidePath(archive)).toBe("ppt/slides/slide4.xml");
    expect(newMediaPart(archive, "image", "png", new Uint8Array(1))).toBe("ppt/media/image9.png");
  });

  it.each([
    ["ppt/slides/slide4.xml", "ppt/slideLayouts/a.xml", "../slideLayouts/a.xml"],
    ["ppt/presentation.xml", "ppt/slideMasters/a.xml", "slideMasters/a.xml"],
    ["", "ppt/a.xml", "ppt/a.xml"],
  ])("leads from %s to %s", (base, part, target) => {
    expect([relativeTarget(base, part), resolveTarget(base, target)]).toEqual([target, part]);
  });

  it("finds the part of a relationships part", () => {
    const paths = ["_rels/.rels", "ppt/_rels/a.xml.rels", "_rels/a.rels", "ppt/_rels/a.xml"];
    expect(paths.map(sourcePartForRels)).toEqual(["", "ppt/a.xml", undefined, undefined]);
  });

  it("finds references to 3D models", () => {
    const text = "vontra-3d:ppt/media/a.glb&amp; vontra-3d:ppt/b.glb VONTRA-3D:ppt/media/c.glb";
    expect([...model3dRefs(text)]).toEqual(["ppt/media/a.glb"]);
  });
});
