/** The usual prefixes of namespaces. Scripts that save a document may replace them by ns0, ns1 and so on. */
const USUAL = new Map([
  ["http://schemas.openxmlformats.org/wordprocessingml/2006/main", "w"],
  ["http://purl.oclc.org/ooxml/wordprocessingml/main", "w"],
  ["http://schemas.openxmlformats.org/officeDocument/2006/relationships", "r"],
  ["http://purl.oclc.org/ooxml/officeDocument/relationships", "r"],
  ["http://schemas.openxmlformats.org/officeDocument/2006/math", "m"],
  ["http://schemas.openxmlformats.org/markup-compatibility/2006", "mc"],
  ["http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing", "wp"],
  ["http://schemas.openxmlformats.org/drawingml/2006/main", "a"],
  ["http://schemas.openxmlformats.org/drawingml/2006/picture", "pic"],
  ["http://schemas.openxmlformats.org/drawingml/2006/chart", "c"],
  ["http://schemas.openxmlformats.org/drawingml/2006/diagram", "dgm"],
  ["http://schemas.microsoft.com/office/word/2010/wordprocessingShape", "wps"],
  ["urn:schemas-microsoft-com:vml", "v"],
  ["urn:schemas-microsoft-com:office:office", "o"],
]);

/** The declarations of these prefixes, for an element that is written with them. */
export function usualDeclarations(): Record<string, string> {
  return Object.fromEntries(Array.from(USUAL, ([address, prefix]) => [`xmlns:${prefix}`, address]).toReversed());
}

/** Changes the prefixes of a part to the usual ones, which the readers expect. */
export function withUsualPrefixes(xml: string): string {
  const root = /<[^?!][^>]*>/.exec(xml)?.[0] ?? "";
  const renamed = new Map<string, string>();
  for (const [, prefix = "", address = ""] of root.matchAll(/\sxmlns:([\w.-]+)\s*=\s*["']([^"']*)["']/g)) {
    const usual = USUAL.get(address);
    if (usual && usual !== prefix) renamed.set(prefix, usual);
  }
  if (renamed.size === 0) return xml;
  // Text can't contain "<", so each match is a tag. Attributes are only changed within tags.
  return xml.replace(/<[^<>]*>/g, (tag) =>
    tag.replace(/(<\/?|\s)([\w.-]+):(?=[\w.-]+)/g, (name, before: string, prefix: string) => {
      const usual = renamed.get(prefix);
      return usual ? `${before}${usual}:` : name;
    }),
  );
}
