/** Exports for pages, which don't depend on Node.js. */
export { contentTypesXml } from "./content-types.ts";
export { extensionOf, relativeTarget, relsPathFor, resolveTarget } from "./part-paths.ts";
export { type PartSource, partTop, readablePartTop } from "./part-source.ts";
export { type NewRelationship, relationshipsXml, relationshipType } from "./relationships.ts";
