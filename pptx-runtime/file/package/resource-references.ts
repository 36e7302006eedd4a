/** Knows which parts belong to those that refer to them, and how XML refers to parts. */

const OWNED_RESOURCE_PREFIXES = [
  "ppt/media/",
  "ppt/charts/",
  "ppt/embeddings/",
  "ppt/diagrams/",
  "ppt/drawings/",
  "ppt/oleObjects/",
  "ppt/activeX/",
  "ppt/ctrlProps/",
  "ppt/controls/",
  "ppt/tags/",
  "ppt/notesSlides/",
  "ppt/comments/",
  "ppt/threadedComments/",
  "ppt/printerSettings/",
  "ppt/vmlDrawings/",
  "ppt/ink/",
  "ppt/model3d/",
  "ppt/models3d/",
  // The colours and fonts of a chart. Themes are in the same folder, but have other names.
  "ppt/theme/themeOverride",
];

/** Whether a part can be deleted if nothing refers to it. Slides, layouts, masters and themes never are. */
export function isOwnedResourcePath(path: string): boolean {
  return OWNED_RESOURCE_PREFIXES.some((prefix) => path.startsWith(prefix));
}

/** Matches attribute values. These can't contain "<", so a single quote in a text doesn't hide the tags that follow. */
const ATTRIBUTE_VALUE = /\s[\w:.-]+\s*=\s*(?:"([^"<]*)"|'([^'<]*)')/g;
const MODEL_3D_REF = /vontra-3d:(ppt\/media\/[^"'&<\s]+)/g;

/**
 * All attribute values as written. Relationship ids are in attributes with many names, so every value counts as a
 * possible reference. If that is wrong, a part is only kept longer than necessary.
 */
export function attributeValues(xml: string): Set<string> {
  return new Set(Array.from(xml.matchAll(ATTRIBUTE_VALUE), (match) => match[1] ?? match[2] ?? ""));
}

/** The media parts that some XML uses as 3D models. These are used even without a relationship. */
export function model3dRefs(xml: string): Set<string> {
  return new Set(Array.from(xml.matchAll(MODEL_3D_REF), (match) => match[1] ?? ""));
}
