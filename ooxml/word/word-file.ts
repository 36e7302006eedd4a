import { PartMap, PartStore } from "../package/index.ts";
import { parseXml, tryParseXml, type XmlElement } from "../xml/index.ts";
import { Numbering } from "./numbering.ts";
import { Styles } from "./styles.ts";
import { withUsualPrefixes } from "./usual-prefixes.ts";

/** The package of a Word document, with the parts that all of its texts need. */
export interface WordFile {
  readonly parts: PartStore;
  /** The path of the main document part. */
  readonly main: string;
  readonly body: XmlElement;
  readonly settings: XmlElement | undefined;
  readonly styles: Styles;
  readonly numbering: Numbering;
  /** Whether something may lie below the text of a page, such as a picture or a colour. */
  readonly hasBackground: boolean;
  /** The root element of a part. Undefined if the part is missing or invalid. */
  xml(path: string | undefined): XmlElement | undefined;
}

const USUAL_MAIN = "word/document.xml";
const HEADER = /(?:^|\/)(?:header|footer)[^/]*\.xml$/;
/** Matches a picture behind the text, a shape of older programs, which can be there too, and the colour of a page. */
const BACKGROUND = /\bbehindDoc="(?:1|true)"|<(?:v:(?:shape|rect|roundrect|oval|group)|w:background)\b/;

export function openWordFile(contents: ReadonlyMap<string, Uint8Array>): WordFile {
  const parts = new PartStore(new PartMap(contents));
  // Word on the web uses another name.
  const main = [parts.relatedPath("", "/officeDocument"), USUAL_MAIN].find(
    (path) => path && parts.readBytes(path)?.length,
  );
  if (!main) throw new Error(`Invalid docx: missing ${USUAL_MAIN}`);
  const xml = (path: string | undefined) =>
    path === undefined ? undefined : tryParseXml(withUsualPrefixes(parts.readText(path) ?? ""));
  const text = withUsualPrefixes(parts.readText(main) ?? "");
  const root = parseXml(text);
  const related = (type: string) => xml(parts.relatedPath(main, type))?.children[0];
  const styles = new Styles(related("/styles"));
  return {
    parts,
    main,
    body: root.at("w:document", "w:body") ?? root.child("w:body") ?? root,
    settings: related("/settings"),
    styles,
    hasBackground:
      BACKGROUND.test(text) || parts.pathsMatching(HEADER).some((path) => BACKGROUND.test(parts.readText(path) ?? "")),
    numbering: new Numbering(related("/numbering"), styles),
    xml,
  };
}
